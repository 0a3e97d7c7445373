#pragma once

#include <array>
#include "base/threads/WeakReference.h"
#include "core/controller/ControlledObject.h"
#include "core/pools/ExpansionHandler.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/PresetCollection.h"
#include "core/presets/PresetDatabase.h"
#include "core/presets/UserPresetHandler.h"
#include "ui/lookandfeel/PresetBrowserLookAndFeel.h"
#include "ui/presets/PresetBrowserColumn.h"
#include "ui/presets/PresetBrowserSearchBar.h"
#include "ui/presets/TagList.h"

namespace orva
{

/** Finds, loads, saves and orders the user's presets. They lie in banks, which hold categories.

    Everything is picked from one list, which a PresetLibrary reads. What changes files asks first, and says what went wrong. */
class PresetBrowser : public juce::Component,
                      public ControlledObject,
                      private PresetLibrary::Viewer,
                      private UserPresetHandler::Listener,
                      private TagList::Listener,
                      private ExpansionHandler::Listener
{
public:
    class ModalWindow;
    class Task;

    explicit PresetBrowser (MainController*);
    ~PresetBrowser() override;

    struct Options
    {
        juce::Colour highlightColour, backgroundColour, textColour;
        juce::Font font;
        int numColumns = 3;
        juce::Array<juce::var> columnWidthRatios;       ///< ignored unless there is one for each column
        bool showNotesLabel = true, showEditButtons = true, showSaveButtons = true, showFolderButton = true, showFavoriteIcons = true, showExpansions = false;
    };

    void setOptions (const Options&);

    /** Selects its bank, its category and itself. */
    void revealPreset (const juce::File&);

    /** Shows what has the text in its path. */
    void search (const juce::String& text);
    void startSearch()                                                  { searchBar.label.showEditor(); }

    // The items of the menu "More". They ask first.
    void exportPresets (bool toClipboard);
    void importFromClipboard();
    void importFromArchive();

    //==============================================================================
    // For the parts of the browser

    PresetBrowserLookAndFeelMethods& getBrowserLook();
    ModalWindow& getModalWindow()                                       { return *modalWindow; }

    /** The folder whose presets are shown: the user's own, or that of an expansion. */
    const juce::File& getRootFolder() const noexcept                    { return rootFolder; }
    std::shared_ptr<const PresetLibrary::List> getPresets() const       { return handler.getLibrary().getList (rootFolder); }

    /** Below that folder; empty for the folder itself and for what lies elsewhere. */
    juce::String getPath (const juce::File&) const;

    /** Asks the disk only for what isn't in the list: it may be slow. */
    bool exists (const juce::File&) const;

    bool showsFavoriteIcons() const noexcept                            { return options.showFavoriteIcons; }
    bool isFavorite (const juce::File& preset) const                    { return database.isFavorite (getKey (preset)); }
    void toggleFavorite (const juce::File&);
    static juce::Path createStar (bool isFilled);

    /** A row was clicked. No file stands for none. */
    void entrySelected (PresetBrowserColumn::Index, const juce::File&);

    /** A question that waits for its answer. */
    struct PendingAction
    {
        enum Kind { Rename = 1, Add, Delete, Replace };

        Kind kind {};
        juce::File source {};           ///< what is renamed, deleted, or moved onto the target
        juce::File target {};           ///< the preset to be replaced
        PresetWriter::Sound sound {};   ///< replaces it instead of a source
        int columnIndex = -1;

        juce::String text {};           ///< the name
        bool isAboutName = false;       ///< the name that was asked for before is taken: another one may be chosen
        juce::String problem {};        ///< why it didn't work the last time
    };

    /** Does what the user has confirmed. */
    juce::Result perform (const PendingAction&);

    void showProblem (const juce::String& text);

    void paint (juce::Graphics&) override;
    void resized() override;
    void parentHierarchyChanged() override;

private:
    using Column = PresetBrowserColumn;

    void presetLibraryChanged() override;
    void presetFileLoaded (const juce::File&) override                  { followLoadedPreset(); }
    void presetFilesChanged() override                                  { followLoadedPreset(); }       // a script may have saved the sound as another one
    void tagSelectionChanged (const juce::StringArray&) override;
    void expansionPackLoaded (Expansion*) override;
    void expansionPackCreated (Expansion*) override;

    void followLoadedPreset();
    void showExpansion (const juce::File& folder);
    void markLoadedPreset();
    void showNotesOf (const juce::File&);
    void saveNotes();
    void selectOnlyBank();
    void updateSearch();
    void updateSaveButton();
    void savePreset();
    juce::String findNewerSound (const juce::File& preset) const;

    juce::Result add (Column::Index, const juce::String& name);
    juce::Result rename (Column::Index, const juce::File&, const juce::String& newName);
    juce::Result remove (const PendingAction&);
    void fileRemoved (const juce::File&, const juce::Result&, const std::shared_ptr<const PresetLibrary::List>& presetsBefore);
    juce::Result replace (const PendingAction&);
    void fileMoved (const juce::File& from, const juce::File& to);
    PresetDatabase::Key getKey (const juce::File& preset) const         { return { handler.getPaths().getPresetPath (preset), PresetBrowserFileHelpers::getOlderKey (preset) }; }

    void showMenu();
    void exportToClipboard (const juce::ValueTree& collection);
    void exportToArchive (const juce::ValueTree& collection);
    void importPresets (const juce::ValueTree& collection);
    void run (const juce::String& title, std::function<void (const PresetCollection::MayGoOn&)> work, std::function<void()> whenDone);

    Column& getColumn (Column::Index index) const                       { return *columns[(size_t) index]; }

    /** For the current bank and category. */
    void showFolders (const juce::File& folderOfPresets);
    bool leaveMissingFolders();
    void layOutColumns (juce::Rectangle<int>);

    UserPresetHandler& handler;
    DefaultPresetBrowserLookAndFeel defaultLook;
    Options options;

    const juce::File defaultRoot;
    juce::File rootFolder, currentBank, currentCategory, revealedPreset, presetWithNotes;
    juce::String savedNotes, hiddenNotes;       ///< of that preset: what is shown, and what follows where they are very long
    WeakReference<Expansion> currentExpansion;
    PresetDatabase database;

    juce::String searchText;
    juce::StringArray selectedTags;
    bool showsOnlyPresets = false;      ///< what was found, in one wide column

    PresetBrowserSearchBar searchBar { this };
    std::unique_ptr<Column> expansionColumn;
    std::array<std::unique_ptr<Column>, 3> columns;
    BetterLabel noteLabel { this };
    TagList tagList;
    juce::Viewport tagView;
    juce::ShapeButton closeButton, favoritesButton;
    juce::TextButton saveButton { "Save Preset" }, manageButton { "More" };
    std::unique_ptr<ModalWindow> modalWindow;
    std::unique_ptr<Task> task;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PresetBrowser)
};

} // namespace orva
