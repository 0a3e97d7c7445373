#include "studio/workbench/ScriptConsole.h"

#include "base/text/EmbeddedFonts.h"
#include "base/text/RegexFunctions.h"

namespace orva
{

ScriptConsole::ScriptConsole (juce::CodeDocument& document, std::function<void (const juce::String&, int)> show)
    : CodeEditorComponent (document, nullptr), showLine (std::move (show))
{
    setFont (EmbeddedFonts::getMonospacedFont (14.0f));
    setColour (backgroundColourId, juce::Colour (0xff1c1c1c));
    setColour (defaultTextColourId, juce::Colour (0xffbbbbbb));
    setColour (highlightColourId, juce::Colour (0xff666666));
    setReadOnly (true);
    setLineNumbersShown (false);
}

ScriptConsole::Place ScriptConsole::findPlace (const juce::String& text)
{
    for (const auto* pattern : { R"(([^\s:]+):(\d+):\d+)", R"((\S+) \((\d+)\))", R"(scripts/(\S+): line (\d+))", R"(([^\s:]+):.* Line (\d+))" })
        if (const auto found = RegexFunctions::getFirstMatch (pattern, text); found.size() == 3)
            return { found[1], found[2].getIntValue() };

    return {};
}

void ScriptConsole::mouseDoubleClick (const juce::MouseEvent& event)
{
    if (const auto place = findPlace (getPositionAt (event.x, event.y).getLineText()); place.line > 0)
        showLine (place.script, place.line);
}

} // namespace orva
