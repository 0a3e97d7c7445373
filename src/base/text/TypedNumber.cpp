#include "base/text/TypedNumber.h"

namespace orva
{

double readTypedNumber (const juce::String& text)
{
    const auto number = text.trimStart().initialSectionContainingOnly ("+-0123456789.,eE");
    const auto separator = number.lastIndexOfAnyOf (".,");

    // An earlier one stands between thousands.
    const auto withPoint = separator < 0 ? number : number.substring (0, separator).removeCharacters (".,") + "." + number.substring (separator + 1);
    const auto value = withPoint.getDoubleValue();
    return std::isfinite (value) ? value : 0.0;
}

} // namespace orva
