#include "scripting/content/components/PropertyChoices.h"

#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"

namespace orva::PropertyChoices
{

juce::StringArray getFontNames (const MainController& controller)
{
    static const auto systemFonts = juce::Font::findAllTypefaceNames();    // reads all font files

    juce::StringArray names { "Default", "Oxygen", "Source Code Pro" };
    controller.fillWithCustomFonts (names);
    names.addArray (systemFonts);
    return names;
}

juce::StringArray getFontStyles()
{
    return { "plain", "Regular", "Bold", "Italic", "Bold Italic" };
}

juce::StringArray getImages (MainController& controller, juce::StringArray firstChoices)
{
    auto& pool = controller.getSampleManager().getFileHandler().getPoolCollection().getPool<juce::Image>();

    for (auto& reference : pool.getListOfAllReferences (true))
        firstChoices.add (reference.getReferenceText());

    return firstChoices;
}

juce::StringArray splitItems (const juce::String& items)
{
    auto lines = juce::StringArray::fromTokens (items, "\n", "");
    lines.removeEmptyStrings (true);
    return lines;
}

} // namespace orva::PropertyChoices
