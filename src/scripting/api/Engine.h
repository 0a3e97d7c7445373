#pragma once

#include "base/threads/Relaxed.h"
#include "core/controller/CustomKeyboardState.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

class MainController;

namespace ScriptingApi
{

/** "Engine": the instrument as a whole. Scripts ask it for the tempo, the time and the state of the instrument, convert units, load
    and save files, and get their objects from it. */
class Engine : public ScriptingObject,
               public ApiClass
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Engine>;

    explicit Engine (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Engine"; }

    //==============================================================================
    // Time, tempo and units: EngineTime.cpp

    /** Seconds of audio so far, up to the event whose callback runs. */
    double getUptime() const;
    double getSampleRate() const;
    bool setMinimumSampleRate (double);

    double getHostBpm() const;
    void setHostBpm (double);

    /** The index is one of TempoSyncTable; any other stands for a quarter note. */
    double getMilliSecondsForTempo (int tempoIndex) const;

    double getSamplesForMilliSeconds (double milliseconds) const;
    double getMilliSecondsForSamples (double samples) const;
    double getQuarterBeatsForMilliSeconds (double milliseconds) const;
    double getQuarterBeatsForSamples (double samples) const;
    double getSamplesForQuarterBeats (double quarters) const;
    double getMilliSecondsForQuarterBeats (double quarters) const;
    double getQuarterBeatsForMilliSecondsWithTempo (double milliseconds, double bpm) const;
    double getQuarterBeatsForSamplesWithTempo (double samples, double bpm) const;
    double getSamplesForQuarterBeatsWithTempo (double quarters, double bpm) const;
    double getMilliSecondsForQuarterBeatsWithTempo (double quarters, double bpm) const;

    double getGainFactorForDecibels (double decibels) const;
    double getDecibelsForGainFactor (double gain) const;
    double getFrequencyForMidiNoteNumber (int noteNumber) const;
    double getPitchRatioFromSemitones (double semitones) const;

    /** In cents. */
    double getSemitonesFromPitchRatio (double ratio) const;

    /** "C3" is note 60. An empty text, or -1, for what is no note. */
    juce::String getMidiNoteName (Within<0, 127> noteNumber) const;
    int getMidiNoteFromName (const juce::String& name) const;

    juce::String doubleToString (double value, int numDecimalPlaces) const;

    //==============================================================================
    // State of the instrument, its interface and its host: EngineState.cpp

    void allNotesOff();
    double getCpuUsage() const;
    int getNumVoices() const;

    /** Of preloaded samples, in megabytes. */
    double getMemoryUsage() const;
    void setAllowDuplicateSamples (bool shouldBeAllowed);
    double getMasterPeakLevel (Within<0, 1> channel) const;
    double getPreloadProgress() const;
    juce::String getPreloadMessage() const;

    /** Macros count from 1. */
    juce::String getMacroName (int macroNumber) const;
    void setFrontendMacros (const juce::var& names);

    /** The place of the controller's first assignment among all assignments, or -1. */
    int isControllerUsedByAutomation (int controller) const;
    bool isMpeEnabled() const;

    void setKeyColour (Within<0, 127> noteNumber, int colour);
    void setLowestKeyToDisplay (Within<0, 127> noteNumber);
    void showErrorMessage (const juce::String& message, bool isCritical);
    void showMessage (const juce::String& message);
    void showYesNoWindow (const juce::String& title, const juce::String& message, const juce::var& callback);
    void openWebsite (const juce::String& url);
    double getZoomLevel() const;
    void setGlobalFont (const juce::String& name);

    /** The fonts of a finished instrument are there from the start. */
    void loadFont (const juce::String& fileName) const;
    void loadFontAs (const juce::String& fileName, const juce::String& /*fontId*/) const   { loadFont (fileName); }

    juce::String getOS() const                      { return "OSX"; }
    juce::String getDeviceType() const              { return "Desktop"; }
    juce::var getDeviceResolution() const;
    bool isPlugin() const                           { return true; }
    juce::String getName() const;
    juce::String getVersion() const;

    /** An object whose properties follow the host: "isPlaying", "ppqPosition" and so on. */
    juce::var getPlayHead() const;
    int getLatencySamples() const;
    void setLatencySamples (int samples);

    //==============================================================================
    // Presets, expansions and files: EngineFiles.cpp

    void addModuleStateToUserPreset (const juce::String& moduleId);

    /** Takes a file object, or a name: a path below the preset folder, without extension. */
    void loadUserPreset (const juce::var& nameOrFile);
    void loadNextUserPreset (bool stayInDirectory);
    void loadPreviousUserPreset (bool stayInDirectory);
    void saveUserPreset (const juce::var& nameOrFile);

    juce::String getCurrentUserPresetName() const;
    juce::var getUserPresetList() const;
    void setUserPresetTagList (const juce::var& tags);
    juce::var getExpansionList() const;
    bool setCurrentExpansion (const juce::String& name);

    /** Files are below the folder of user presets, unless the path is absolute. */
    void dumpAsJSON (const juce::var& object, const juce::String& fileName) const;
    juce::var loadFromJSON (const juce::String& fileName) const;

    bool matchesRegex (const juce::String& text, const juce::String& regex) const;
    juce::var getRegexMatches (const juce::String& text, const juce::String& regex) const;

    //==============================================================================
    // Objects for scripts, and what the script engine offers: EngineObjects.cpp

    juce::var createMidiList() const;
    juce::var createMessageHolder() const;
    juce::var createTimerObject() const;
    juce::var createExpansionHandler() const;
    juce::var createGlobalScriptLookAndFeel() const;
    juce::var getFilterModeList() const;
    juce::var createSliderPackData() const;

    /** These belong to the module under that number: the next compilation gets the same object. */
    juce::var createAndRegisterSliderPackData (int index) const;
    juce::var createAndRegisterTableData (int index) const;
    juce::var createAndRegisterAudioFile (int index) const;

    /** The signal graph of that name in this script's module, made when there is none. */
    juce::var createDspNetwork (const juce::String& id) const;
    juce::var getDspNetworkReference (const juce::String& moduleId, const juce::String& id) const;

    /** Sorts the array in place. The function says with a negative number that its first argument comes first. */
    bool sortWithFunction (const juce::var& array, const juce::var& function);
    void extendTimeOut (int milliseconds);

    void undo();
    void redo();

    double getControlRateDownsamplingFactor() const     { return 8.0; }

private:
    void doNothing() {}
    void ignoreText (const juce::String&) {}
    void ignoreNumber (double) {}
    juce::var getSettingsWindowObject() const       { return {}; }      // older scripts ask for it
    juce::var findNoSampleFiles (const juce::String& /*folder*/, bool /*recursive*/) const      { return {}; }

    MainController& getController() const noexcept;
    bool isOnAudioThread() const noexcept;
    OrvaJavascriptEngine* getScriptEngine() const;
    double getSamplesPerQuarter (double bpm) const;
    juce::File getFile (const juce::String& path) const;

    ScriptBaseMidiProcessor* const midiProcessor;    // null for scripts of other modules
};

} // namespace ScriptingApi
} // namespace orva
