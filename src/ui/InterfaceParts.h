#pragma once

#include "core/controller/ControllerParts.h"

namespace orva
{

/** Gives an instance its look and its windows. Headless instances do without. */
void addInterfaceParts (ControllerParts&);

} // namespace orva
