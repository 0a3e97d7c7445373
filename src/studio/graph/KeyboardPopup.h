#pragma once

#include "nodes/containers/NodeContainer.h"
#include "studio/graph/NodeIcons.h"
#include "studio/graph/UserEdit.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

/** Adds a node to a container: what is on the clipboard, a node that was taken out of the graph, or a new one.

    Typing searches, the arrows choose, Return adds, Escape closes, and F1 shows the page about the chosen node. */
class KeyboardPopup : public juce::Component,
                      private juce::TextEditor::Listener,
                      private juce::KeyListener
{
public:
    class PopupList;

    KeyboardPopup (NodeContainer&, int addPosition);
    ~KeyboardPopup() override;

    /** With the id of an entry. Both happen later, since it is called by what is deleted then. An empty id only closes. */
    void addNodeAndClose (const juce::String& id);

    void setSearchText (const juce::String&);

    /** The id of the entry that Return would add, or nothing. */
    juce::String getChosenEntry() const;

    void paint (juce::Graphics&) override;
    void resized() override;

    using juce::Component::keyPressed;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;

private:
    class TagList;
    class Help;

    void textEditorTextChanged (juce::TextEditor&) override;
    void selectRow (int index);
    void toggleHelp();
    void updateHelp();

    const NodeBase::Ptr container;
    const int addPosition;
    juce::TextEditor searchEditor;
    juce::String knownText;             // what the list has heard of
    const std::unique_ptr<TagList> tagList;
    const std::unique_ptr<PopupList> list;
    juce::Viewport listViewport;
    std::unique_ptr<Help> help;         // as long as it is open
    juce::Viewport helpViewport;
    orva::OrvaShapeButton helpButton { "help", nullptr, NodeIcons() };
};

/** The entries that can be added, a row for each that contains the search text. Behind them come those that only have it in one of their other names. */
class KeyboardPopup::PopupList : public juce::Component
{
public:
    enum class Type { Clipboard, ExistingNode, NewNode };

    struct Entry
    {
        Type type;
        juce::String id, displayName, otherNames {};
    };

    static constexpr int rowHeight = 24;

    explicit PopupList (const NodeBase& container);
    ~PopupList() override;

    void rebuildEntries();

    /** Chooses the entry of just that name, or the first one. */
    void search (const juce::String& term);

    /** Makes the rows anew, no narrower than that. */
    void updateItems (int minimumWidth);

    int getNumRows() const noexcept                 { return static_cast<int> (items.size()); }

    /** Null outside. */
    const Entry* getEntry (int row) const noexcept;

    int selectedIndex = 0;

    void paint (juce::Graphics& g) override         { g.fillAll (juce::Colours::black.withAlpha (0.2f)); }

private:
    class Item;

    std::vector<const Entry*> findEntries() const;
    void deleteNode (const juce::String& id);

    const NodeBase::Ptr container;
    juce::String searchTerm;
    std::vector<Entry> entries;
    std::vector<std::unique_ptr<Item>> items;
};

} // namespace scriptnode
