#pragma once

#include <juce_data_structures/juce_data_structures.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/Snapshot.h"
#include "base/threads/WeakReference.h"
#include "core/presets/InstrumentState.h"
#include "core/presets/PresetLibrary.h"
#include "core/presets/PresetPaths.h"
#include "core/presets/PresetSounds.h"
#include "core/presets/PresetWriter.h"
#include "core/threads/Dispatchable.h"
#include "core/threads/SafeFunctionCall.h"

namespace orva
{

class MainController;

/** Loads user presets into the running instrument, and steps through their files. PresetWriter saves them.

    What a preset holds is told by InstrumentState. Loading silences the instrument first, but only once the sounds of the preset have been read. Any
    thread but the audio thread may ask for it. */
class UserPresetHandler : public Dispatchable
{
public:
    explicit UserPresetHandler (MainController&);
    ~UserPresetHandler() override;

    //==============================================================================
    // Loading

    /** Restores the instrument on the sample-loading thread, once it is silent. The undo manager takes part only while loads are
        undoable at all. */
    void loadUserPreset (const juce::ValueTree& preset, bool useUndoManager);

    /** Loads a file and makes it the current one. A file that is no preset changes nothing, and the debug log names it. */
    bool loadUserPresetFile (const juce::File&);

    /** The next or previous file in the order of the browser, around the end: of all presets, or of those in the same folder. From a
        preset that was deleted it goes on where that one was. */
    void loadAdjacentUserPreset (bool next, bool stayInDirectory);

    std::atomic<bool> undoablePresetLoads { false };

    /** Opens the states that the instrument's state was asked for, with the instrument silent: now, or if that is held up, on the
        sample-loading thread as soon as possible. */
    void openStates();

    /** A person does something that may change the state, other than with the mouse or the keys, which are noticed anyway: a learned
        controller moves, a file is dropped. Call it before the change. Any thread. */
    void noteUserAction() noexcept                                  { ++numUserActions; }
    int getNumUserActions() const noexcept                          { return numUserActions; }

    /** The present state as a preset, or the one that is being opened; invalid when the instrument has no interface. */
    juce::ValueTree createUserPresetTree() const;

    //==============================================================================
    // Files

    /** The preset that was loaded or saved last. A project from another machine names a file that doesn't exist here. */
    juce::File getCurrentPresetFile() const;
    void setCurrentPresetFile (const juce::File&, juce::NotificationType = juce::dontSendNotification);

    /** The same for a file that was just read or written. */
    void setCurrentPreset (const juce::File&, std::unique_ptr<juce::XmlElement> content);

    /** Has the current preset got another sound since it was loaded or saved here? Another instance may have it open, too. */
    bool isCurrentPresetOutdated() const;

    /** The tags that the browser offers, as the interface's script wants them. */
    juce::StringArray getTagList() const                            { return *tagList.get(); }
    void setTagList (const juce::StringArray& tags)                 { tagList.set (tags); }

    PresetWriter& getWriter() noexcept                              { return writer; }
    PresetLibrary& getLibrary()                                     { return *library; }
    const PresetPaths& getPaths() const noexcept                    { return paths; }

    /** Told on the message thread. */
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void presetFileLoaded (const juce::File& currentFile) = 0;
        virtual void presetFilesChanged() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addListener (Listener* l)          { listeners.add (l); }
    void removeListener (Listener* l)       { listeners.remove (l); }

    // Any thread

    /** Files have come or gone. */
    void sendRebuildMessage();

    /** The same for a single file, which is quicker: see PresetLibrary. */
    void fileMoved (const juce::File& from, const juce::File& to);

    /** The part of a preset that the host's projects hold as well. */
    InstrumentState& getInstrumentState() noexcept                  { return instrumentState; }

private:
    class UndoableUserPresetLoad;

    void openPreset();
    bool loadIfPossible (const juce::File&);
    void notify (std::function<void (Listener&)>);

    MainController& mainController;
    InstrumentState instrumentState { mainController };
    PresetPaths paths;
    PresetWriter writer;
    PresetSounds sounds;
    Snapshot<juce::StringArray> tagList;
    WeakListenerList<Listener> listeners;
    juce::SharedResourcePointer<PresetLibrary> library;

    std::atomic<int> numUserActions { 0 };

    juce::CriticalSection lock;      // for all below
    juce::File currentPresetFile;
    juce::int64 currentPresetHash = 0;

    JUCE_DECLARE_NON_COPYABLE (UserPresetHandler)
};

} // namespace orva
