#pragma once

#include <memory>
#include "nodes/algorithm/ProcessData.h"
#include "nodes/stk/library/StkObject.h"

namespace scriptnode::stk
{

/** Opens the library at its first call. Null when that fails. Not for the audio thread. */
std::unique_ptr<StkObject> createObject (StkType, const PrepareSpecs&);

/** Tells the user once the present edit is over, if there is no library. */
void checkLibrary (NodeBase&);

} // namespace scriptnode::stk
