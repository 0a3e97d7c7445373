#include "studio/workbench/TextsView.h"

#include "base/text/EmbeddedFonts.h"

namespace orva
{

TextsView::TextsView (EditedInstrument& instrument, JavascriptProcessor& module)
    : tokeniser (std::make_unique<juce::CPlusPlusCodeTokeniser>()), fontSize (static_cast<float> (module.getCodeFontSize()))
{
    for (int i = 0; i < module.getNumSnippets(); ++i)
        texts.emplace_back (module.getSnippet (i)->callbackName.toString(), module.getSnippet (i));

    for (const auto& file : instrument.getIncludedFiles())
        texts.push_back (file);

    for (const auto& text : texts)
        menu.addItem (text.first, menu.getNumItems() + 1);

    menu.onChange = [this] { showText (menu.getSelectedItemIndex()); };
    addAndMakeVisible (menu);
    menu.setSelectedItemIndex (0, juce::sendNotificationSync);
}

TextsView::~TextsView() = default;

void TextsView::showText (int index)
{
    if (! juce::isPositiveAndBelow (index, static_cast<int> (texts.size())))
        return;

    editor = std::make_unique<juce::CodeEditorComponent> (*texts[static_cast<size_t> (index)].second, tokeniser.get());
    editor->setFont (EmbeddedFonts::getMonospacedFont (fontSize));
    addAndMakeVisible (*editor);
    resized();
}

void TextsView::resized()
{
    auto area = getLocalBounds();
    menu.setBounds (area.removeFromTop (28).reduced (2).withWidth (juce::jmin (240, getWidth())));

    if (editor != nullptr)
        editor->setBounds (area);
}

} // namespace orva
