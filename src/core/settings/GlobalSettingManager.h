#pragma once

#include <atomic>
#include <memory>
#include <juce_core/juce_core.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

class MainController;
class ModulatorSynthChain;

namespace OrvaSettings { class Data; }

/** Settings that belong to the user's machine. They are read from files of the application-data folder, and written back
    when the user changes them. A controller is handed its manager. */
class GlobalSettingManager
{
public:
    class ScaleFactorListener
    {
    public:
        virtual ~ScaleFactorListener() = default;
        virtual void onScaleFactorChange (double newScaleFactor) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Reads what the interface needs from the start: its scale and how it is drawn. */
    GlobalSettingManager();
    virtual ~GlobalSettingManager();

    /** Reads the settings file and applies it, and looks for the samples. Call it once the instance stands. */
    void loadGlobalSettings (MainController*);

    /** Writes what has changed here since the last time, and nothing else: other instances write the same file. Call it on the message thread
        after each change by the user. */
    void save();

    /** The channels on which the user plays, here and in new instances. A project sets its own channels in the chain alone. */
    void chooseMidiChannels (ModulatorSynthChain& root, int filterData);

    std::atomic<int> diskMode { 0 };
    std::atomic<bool> samplesFound { false };         ///< for others who read the file: each start looks for itself
    std::atomic<double> tempoOverride { -1.0 };      ///< in beats per minute; above 0 it replaces the host's
    std::atomic<int> voiceAmountMultiplier { 2 };
    std::atomic<int> channelData { 1 };              ///< the MidiChannelFilterData that new instances begin with
    std::atomic<bool> useOpenGL { false };

    //==============================================================================
    /** Message thread. A new one is saved. */
    double getScaleFactor() const noexcept                              { return scaleFactor; }
    void setScaleFactor (double newScaleFactor, juce::NotificationType = juce::sendNotification);

    void addScaleFactorListener (ScaleFactorListener* l)                { scaleFactorListeners.add (l); }
    void removeScaleFactorListener (ScaleFactorListener* l)             { scaleFactorListeners.remove (l); }

    //==============================================================================
    /** The tree of single settings; it exists as long as the controller. */
    OrvaSettings::Data& getSettings() noexcept                          { return *settings; }

private:
    friend class MainController;

    juce::StringPairArray getValues() const;

    juce::StringPairArray valuesInFile;              ///< as far as this instance knows
    double scaleFactor = 1.0;
    WeakListenerList<ScaleFactorListener> scaleFactorListeners;
    std::unique_ptr<OrvaSettings::Data> settings;

    JUCE_DECLARE_NON_COPYABLE (GlobalSettingManager)
};

/** Lets every synthesiser follow the voice-amount setting. */
void updateVoiceLimits (MainController*);

} // namespace orva
