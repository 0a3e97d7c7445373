#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

class MainController;

/** Settings that belong to the user's machine, kept in "GeneralSettings.xml". A controller is handed its manager. */
class GlobalSettingManager
{
public:
    class ScaleFactorListener
    {
    public:
        virtual ~ScaleFactorListener() = default;
        virtual void scaleFactorChanged (double newScaleFactor) = 0;

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (ScaleFactorListener)
    };

    GlobalSettingManager();

    /** Writes the settings file. */
    virtual ~GlobalSettingManager();

    /** Reads the settings file and hands its values on. Call it once the instance exists. */
    void loadGlobalSettings (MainController*);

    int diskMode = 0;
    bool samplesFound = false;
    std::atomic<double> tempoOverride { -1.0 };   ///< beats per minute; follows the host unless above 0
    int voiceAmountMultiplier = 2;
    int channelData = 1;                          ///< as MidiChannelFilterData takes it
    bool useOpenGL = false;
    double scaleFactor = 1.0;

    /** Message thread. */
    void addScaleFactorListener (ScaleFactorListener*);
    void removeScaleFactorListener (ScaleFactorListener*);
    void setScaleFactor (double newScaleFactor);

private:
    juce::Array<juce::WeakReference<ScaleFactorListener>> scaleFactorListeners;

    JUCE_DECLARE_NON_COPYABLE (GlobalSettingManager)
};

} // namespace orva
