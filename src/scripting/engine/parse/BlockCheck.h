#pragma once

#include "scripting/engine/lang/CodeLocation.h"

namespace orva::script
{

/** Throws an Error at the function that lacks its "}". The parser would only find out much later, where something doesn't fit. */
void checkBlocks (const SourceText&);

} // namespace orva::script
