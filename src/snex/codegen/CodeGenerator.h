#pragma once

#include "snex/nodes/Function.h"

namespace snex::jit
{

/** Makes machine code of a function whose types have been checked, and puts its address into the function's record.

    @returns the assembly listing */
juce::String generateCode (Operations::Function&, BaseCompiler&);

} // namespace snex::jit
