#pragma once

#include <juce_audio_devices/juce_audio_devices.h>
#include "core/settings/GlobalSettingManager.h"

namespace orva
{

/** The settings of an instance that may play through an audio device of its own. Inside a host it has none, and all that
    concerns devices does nothing. */
class AudioProcessorDriver : public GlobalSettingManager
{
public:
    explicit AudioProcessorDriver (juce::AudioDeviceManager* = nullptr);

    /** Saves the device settings. */
    ~AudioProcessorDriver() override;

    /** Null unless the instance plays through an audio device of its own. */
    static AudioProcessorDriver* find (MainController&);

    /** The file in which a category of settings is kept; no file for most. */
    static juce::File getSettingsFile (const juce::Identifier& category);

    /** Writes what the user has chosen; without a choice it writes nothing. */
    void saveDeviceSettingsAsXml() const;

    //==============================================================================
    void setAudioDevice (const juce::String& outputDeviceName);
    void setCurrentBufferSize (int);
    void setCurrentSampleRate (double);

    /** The pairs of outputs that a device offers, such as "Output 1 + 2"; none without a device. */
    static juce::StringArray getOutputPairNames (juce::AudioIODevice*);

    /** Plays on this pair alone. A name that the open device doesn't offer changes nothing. */
    void setOutputPair (const juce::String& name);

    /** A bit for each MIDI input of the system: whether it is enabled. */
    juce::BigInteger getMidiInputState() const;
    void setMidiInputState (const juce::BigInteger&);

    /** For when the chosen device can't be opened. The MIDI inputs stay as they are. */
    void resetToDefaultDevice();

    juce::AudioDeviceManager* getDeviceManager() const noexcept    { return deviceManager; }

private:
    template <typename Change>
    void changeSetup (Change&&);

    juce::AudioDeviceManager* const deviceManager;
};

} // namespace orva
