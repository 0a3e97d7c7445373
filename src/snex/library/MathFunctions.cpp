#include "snex/library/MathFunctions.h"

namespace snex::jit
{

MathFunctions::MathFunctions() : FunctionClass (NamespacedIdentifier ("Math"))
{
    addConstant ("PI", TypedValue (juce::MathConstants<double>::pi));
}

} // namespace snex::jit
