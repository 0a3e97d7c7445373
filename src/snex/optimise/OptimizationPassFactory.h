#pragma once

#include "snex/runtime/BaseCompiler.h"

namespace snex::jit
{

struct OptimizationPassFactory
{
    /** "Inlining", "DeadCodeElimination", "BinaryOpOptimisation" or "ConstantFolding". Others give null. */
    static std::unique_ptr<BaseCompiler::OptimizationPassBase> createPass (const juce::Identifier&);
};

} // namespace snex::jit
