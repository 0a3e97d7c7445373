#pragma once

#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetLibrary.h"
#include "ui/presets/PresetBrowserChildComponentBase.h"
#include "ui/widgets/TouchAndHoldComponent.h"

namespace orva
{

class Expansion;

/** A list of a preset browser, with the buttons below it. It picks what it shows from the browser's list of all presets. */
class PresetBrowserColumn : public juce::Component,
                            public PresetBrowserChildComponentBase,
                            public TouchAndHoldComponent
{
public:
    enum Index { expansions = -1, banks, categories, presets };

    PresetBrowserColumn (PresetBrowser&, Index);
    ~PresetBrowserColumn() override;

    /** The folder that is listed. */
    void setRootFolder (const juce::File&);
    const juce::File& getRootFolder() const noexcept            { return model->root; }

    /** Selects the file without a notice, now or when it appears in the list. */
    void selectFile (const juce::File&);

    /** Only for the column of presets: what to find in all of them instead. */
    void setSearch (const juce::String& text, const juce::StringArray& tags, bool favoritesOnly);

    /** Its header and its texts say so, and it has no buttons. */
    void setIsResultColumn (bool);
    void showEditButtons (bool);

    /** Picks the rows again. */
    void refresh();

    int getNumRows() const noexcept                             { return (int) model->rows.size(); }
    juce::File getFile (int row) const                          { return model->getFile (row); }
    juce::File getSelectedFile() const                          { return model->getFile (list.getSelectedRow()); }
    juce::ListBox& getListBox() noexcept                        { return list; }

    void update() override;
    void touchAndHold (juce::Point<int>) override;
    void mouseDown (const juce::MouseEvent&) override           {}
    void mouseUp (const juce::MouseEvent&) override             { touchTimer.stopTimer(); }
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class FavoriteOverlay;

    struct ColumnListModel : public juce::ListBoxModel
    {
        explicit ColumnListModel (PresetBrowserColumn& c) : column (c) {}

        virtual void pickRows();
        juce::File getFile (int row) const                      { return juce::isPositiveAndBelow (row, rows.size()) ? rows[(size_t) row] : juce::File(); }
        virtual juce::String getName (int row) const            { return PresetBrowserFileHelpers::getDisplayName (getFile (row)); }

        int getNumRows() override                               { return (int) rows.size(); }
        void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
        juce::Component* refreshComponentForRow (int row, bool isSelected, juce::Component*) override;
        void listBoxItemClicked (int row, const juce::MouseEvent&) override;
        void returnKeyPressed (int row) override;
        void selectedRowsChanged (int lastRow) override;

        bool isSearching() const                                { return search.isNotEmpty() || ! tags.isEmpty(); }

        PresetBrowserColumn& column;
        juce::File root;
        juce::String search;
        juce::StringArray tags;
        bool favoritesOnly = false, isInDeleteMode = false;
        std::vector<juce::File> rows;
    };

    struct ExpansionColumnModel : public ColumnListModel
    {
        using ColumnListModel::ColumnListModel;

        void pickRows() override;
        juce::String getName (int row) const override;
        void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    };

    juce::String getEmptyText() const;
    void updateButtons();
    void buttonClicked (juce::Button&);

    const Index index;
    const std::unique_ptr<ColumnListModel> model;
    juce::ListBox list;
    juce::TextButton addButton { "Add" }, renameButton { "Rename" }, deleteButton { "Delete" };
    juce::Rectangle<int> listArea;
    juce::File selectedFile;        ///< rows come and go
    bool hasEditButtons = true, isResultColumn = false, isRefreshing = false;
};

} // namespace orva
