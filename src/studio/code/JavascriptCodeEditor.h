#pragma once

#include "base/debug/ApiProviderBase.h"
#include "base/notices/SafeChangeBroadcaster.h"
#include "markdown/links/ComponentWithDocumentation.h"
#include "studio/code/SearchBar.h"
#include "studio/code/SelectionRanges.h"
#include "ui/lookandfeel/PopupLookAndFeel.h"
#include "ui/widgets/CopyPasteTarget.h"

namespace orva
{

/** The editor of scripts and of signal code.

    What it knows about the program comes from its holder: completion (Escape), the value of the name under the mouse, further
    items of the menu. The holder may be deleted first.

    Beside the usual keys: Shift+Return ends the statement, F4 and Shift+7 comment lines out, Ctrl+D selects the next occurrence
    of a word so that all are edited together, F12 goes to a definition, Ctrl+F searches and replaces. */
class JavascriptCodeEditor : public juce::CodeEditorComponent,
                             public juce::SettableTooltipClient,
                             public juce::DragAndDropTarget,
                             public CopyPasteTarget,
                             public SafeChangeListener,
                             public ApiProviderBase::ApiComponentBase,
                             public ComponentWithDocumentation
{
public:
    class AutoCompletePopup;

    /** The holder is told the id of the text with what it is asked. */
    JavascriptCodeEditor (juce::CodeDocument&, juce::CodeTokeniser*, ApiProviderBase::Holder*, const juce::Identifier& snippetId);
    ~JavascriptCodeEditor() override;

    //==============================================================================
    /** The name around a position, with the objects that it belongs to, such as "Synth.getEffect". */
    static void findTokenBounds (const juce::CodeDocument::Position&, juce::CodeDocument::Position& start, juce::CodeDocument::Position& end);
    static juce::String getCurrentToken (const JavascriptCodeEditor&, const juce::CodeDocument::Position&);
    static juce::Range<int> getCurrentTokenRange (const JavascriptCodeEditor&);
    juce::String getTokenBeforeCaret() const;

    /** The name alone, such as "getEffect". */
    static juce::Range<int> getNameRange (const juce::CodeDocument::Position&);

    /** The control whose property is named at the caret, as in `knob.set ("te`, or an empty text. */
    juce::String getControlOfProperty() const;

    /** The namespace whose block is around the position, or an empty text. */
    static juce::String getCurrentNamespace (juce::CodeDocument::Position);

    /** Closes the completion list, and writes the text in the place of the name before the caret unless it is empty.
        Takes the text by value: its row may go with the list. */
    static void insertAutocompleteText (JavascriptCodeEditor&, juce::String text);

    SearchBar& getSearchBar() noexcept                      { return searchBar; }
    const AutoCompletePopup* getPopup() const noexcept      { return currentPopup.get(); }

    //==============================================================================
    bool keyPressed (const juce::KeyPress&) override;
    void insertTextAtCaret (const juce::String&) override;
    void handleReturnKey() override;
    void handleEscapeKey() override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override       { hoverManager.setToken ({}, {}); }
    void resized() override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;

    void addPopupMenuItems (juce::PopupMenu&, const juce::MouseEvent*) override;
    void performPopupMenuAction (int itemId) override;

    void changeListenerCallback (SafeChangeBroadcaster*) override;

    juce::String getCopyPasteTypeName() const override      { return "Script Editor"; }
    void copySelection() override;
    void pasteOverSelection() override;

    /** Takes blocks of JSON that are marked with an id: the drag's description is an array of the text and the id. */
    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override;
    void itemDragMove (const SourceDetails&) override;
    void itemDropped (const SourceDetails&) override;

    MarkdownLink getDocumentationLink() const override;

private:
    /** Shows the value of the name under the mouse, and keeps it fresh. */
    class HoverManager : private juce::Timer
    {
    public:
        explicit HoverManager (JavascriptCodeEditor& e) : editor (e) {}

        void setToken (const juce::String& newToken, juce::Point<int> mousePosition);
        void draw (juce::Graphics&) const;

    private:
        void timerCallback() override;

        JavascriptCodeEditor& editor;
        juce::Point<int> position;
        juce::String token, text;
    };

    struct Bookmark
    {
        juce::String name;
        int lineNumber;
    };

    bool performEditingKey (const juce::KeyPress&);
    void handlePairs (const juce::KeyPress&);
    bool typeOverBrace();
    void indentBrace (const juce::String& brace);
    void endStatement();
    juce::String getIndentUnit() const;
    void openPopup();
    void gotoDefinition();
    void findBookmarks();
    void selectAllOccurrences();
    void drawSelectionRanges (juce::Graphics&) const;

    const juce::Identifier snippetId;
    HoverManager hoverManager { *this };
    SelectionRanges selectionRanges { getDocument(), [this] { repaint(); } };
    SearchBar searchBar { *this };
    std::unique_ptr<AutoCompletePopup> currentPopup;
    PopupLookAndFeel popupLookAndFeel;
    std::vector<Bookmark> bookmarks;        // of the menu that was opened last
    bool replacesMarkedBlock = false;       // by the drag in progress
};

} // namespace orva
