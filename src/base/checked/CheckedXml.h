#pragma once

#include <juce_core/juce_core.h>

namespace orva::checked
{

/** For XmlLines: behind all others, each element has this attribute, with the line in which it begins and those of its attributes. */
constexpr auto linesAttribute = "LinesInFile";
juce::Result parseXmlWithLines (const juce::String& text, std::unique_ptr<juce::XmlElement>& result);

} // namespace orva::checked
