#pragma once

#include "studio/code/CompletionList.h"
#include "studio/code/JavascriptCodeEditor.h"

namespace orva
{

/** The completion list of a code editor, which keeps the keyboard and hands each key on to it.

    Choosing a row deletes the list. */
class JavascriptCodeEditor::AutoCompletePopup : public juce::ListBoxModel,
                                                public juce::Component,
                                                public ApiProviderBase::ApiComponentBase,
                                                public ComponentWithDocumentation
{
public:
    AutoCompletePopup (JavascriptCodeEditor&, ApiProviderBase::Holder*, int fontHeight, const juce::String& token, const juce::String& control);
    ~AutoCompletePopup() override;

    /** True when the key was for the list alone. */
    bool handleEditorKeyPress (const juce::KeyPress&);

    const CompletionList& getRows() const noexcept          { return rows; }
    void selectRowInfo (int index);

    int getNumRows() override                               { return rows.getNumRows(); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override         { selectRowInfo (row); }
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;

    void paint (juce::Graphics&) override;
    void resized() override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;

    MarkdownLink getDocumentationLink() const override      { return documentation; }

private:
    /** Explains the selected row. */
    struct InfoBox : juce::Component
    {
        static constexpr int textX = 37;

        void setRow (const CompletionList::RowInfo*);
        void paint (juce::Graphics&) override;

        juce::AttributedString text;
        juce::Colour colour;
        juce::String letter;
    };

    void rebuild (const juce::String& token);
    void refilter (const juce::String& token);
    void showRows();
    void followTyping (const juce::KeyPress&);
    void choose (int row);

    const juce::Component::SafePointer<JavascriptCodeEditor> editor;
    const int fontHeight;
    int infoHeight = 0;
    const juce::String control;         // whose property is named
    CompletionList rows;
    int selectedIndex = -1;
    MarkdownLink documentation;
    juce::ListBox listBox { {}, this };
    InfoBox infoBox;
};

} // namespace orva
