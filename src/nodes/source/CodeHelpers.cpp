#include "nodes/source/CodeHelpers.h"

namespace scriptnode::CodeHelpers
{

juce::String formatDouble (double value)
{
    constexpr double maxWholeNumber = 1.0e15;       // beyond it a double has no fraction to lose

    if (std::abs (value) < maxWholeNumber && std::trunc (value) == value)
        return juce::String (static_cast<juce::int64> (value)) + ".0";

    return juce::String (value);
}

} // namespace scriptnode::CodeHelpers
