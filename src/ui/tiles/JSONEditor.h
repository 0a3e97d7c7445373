#pragma once

#include "markdown/text/JavascriptTokeniser.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** Edits the JSON of a panel as text. F5 applies it, as long as the panel is there. */
class JSONEditor : public juce::Component,
                   private juce::CodeDocument::Listener
{
public:
    explicit JSONEditor (FloatingTileContent&);
    ~JSONEditor() override                                          { setLookAndFeel (nullptr); }

    juce::CodeDocument& getDocument() noexcept                      { return document; }

    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;

private:
    void apply();
    void showThatTextHasChanged();
    void codeDocumentTextInserted (const juce::String&, int) override   { showThatTextHasChanged(); }
    void codeDocumentTextDeleted (int, int) override                    { showThatTextHasChanged(); }

    const juce::Component::SafePointer<juce::Component> panel;
    const juce::uint32 creationTime = juce::Time::getMillisecondCounter();
    BlackTextButtonLookAndFeel look;
    JavascriptTokeniser tokeniser;
    juce::CodeDocument document;
    juce::CodeEditorComponent editor { document, &tokeniser };
    juce::Label infoLabel;
    juce::TextButton applyButton { "Apply" };
    juce::ComponentBoundsConstrainer constrainer;
    juce::ResizableCornerComponent resizer { this, &constrainer };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (JSONEditor)
};

} // namespace orva
