#pragma once

#include <memory>
#include <vector>
#include "base/debug/DebugInformationBase.h"

namespace orva::script
{

class RootObject;

/** The debugger's list: constants, registers, API classes, globals, variables, namespaces, functions and callbacks of a script.
    Call it with the debug lock held. */
std::vector<std::unique_ptr<DebugInformationBase>> createDebugRows (RootObject&);

} // namespace orva::script
