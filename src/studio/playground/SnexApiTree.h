#pragma once

#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex::jit
{

/** Describes the functions that a program can call, for the completion of code editors. */
juce::ValueTree createSnexApiTree (const JitObject&);

} // namespace snex::jit
