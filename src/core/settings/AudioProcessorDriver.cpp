#include "core/settings/AudioProcessorDriver.h"

#include "base/system/FileReplacement.h"
#include "core/controller/MainController.h"
#include "core/pools/FrontendHandler.h"
#include "core/settings/SettingIds.h"

namespace orva
{

AudioProcessorDriver::AudioProcessorDriver (juce::AudioDeviceManager* manager) : deviceManager (manager) {}

AudioProcessorDriver::~AudioProcessorDriver()
{
    saveDeviceSettingsAsXml();
}

AudioProcessorDriver* AudioProcessorDriver::find (MainController& controller)
{
    auto* driver = dynamic_cast<AudioProcessorDriver*> (&controller.getGlobalSettingManager());
    return driver != nullptr && driver->deviceManager != nullptr ? driver : nullptr;
}

juce::File AudioProcessorDriver::getSettingsFile (const juce::Identifier& category)
{
    const auto folder = FrontendHandler::getAppDataDirectory();

    if (category == SettingIds::AudioSettings || category == SettingIds::MidiSettings)
        return folder.getChildFile ("DeviceSettings.xml");

    return category == SettingIds::GeneralSettings ? folder.getChildFile ("GeneralSettings.xml") : juce::File();
}

void AudioProcessorDriver::saveDeviceSettingsAsXml() const
{
    if (deviceManager != nullptr)
        if (const auto state = deviceManager->createStateXml())
            replaceFileWithText (getSettingsFile (SettingIds::AudioSettings), state->toString());
}

//==============================================================================
template <typename Change>
void AudioProcessorDriver::changeSetup (Change&& change)
{
    if (deviceManager == nullptr)
        return;

    auto setup = deviceManager->getAudioDeviceSetup();
    change (setup);
    deviceManager->setAudioDeviceSetup (setup, true);
}

void AudioProcessorDriver::setAudioDevice (const juce::String& outputDeviceName)
{
    changeSetup ([&] (auto& setup) { setup.outputDeviceName = outputDeviceName; });
}

void AudioProcessorDriver::setCurrentBufferSize (int size)
{
    changeSetup ([&] (auto& setup) { setup.bufferSize = size; });
}

void AudioProcessorDriver::setCurrentSampleRate (double rate)
{
    changeSetup ([&] (auto& setup) { setup.sampleRate = rate; });
}

//==============================================================================
/** The beginning that both texts share, up to the last white space, so that no number is cut in two. */
static juce::String getSharedPrefix (const juce::String& first, const juce::String& second)
{
    int length = 0;

    while (length < first.length() - 1 && first.substring (0, length + 1).equalsIgnoreCase (second.substring (0, length + 1)))
        ++length;

    while (length > 0 && ! juce::CharacterFunctions::isWhitespace (first[length - 1]))
        --length;

    return first.substring (0, length);
}

juce::StringArray AudioProcessorDriver::getOutputPairNames (juce::AudioIODevice* device)
{
    const auto channels = device != nullptr ? device->getOutputChannelNames() : juce::StringArray();
    juce::StringArray names;

    for (int i = 0; i < channels.size(); i += 2)
    {
        const auto first = channels[i], second = channels[i + 1];
        names.add (i + 1 < channels.size() ? first.trim() + " + " + second.substring (getSharedPrefix (first, second).length()).trim()
                                           : first.trim());
    }

    return names;
}

void AudioProcessorDriver::setOutputPair (const juce::String& name)
{
    const auto pair = deviceManager != nullptr ? getOutputPairNames (deviceManager->getCurrentAudioDevice()).indexOf (name) : -1;

    if (pair < 0)
        return;

    changeSetup ([=] (auto& setup)
    {
        setup.outputChannels.clear();
        setup.outputChannels.setRange (2 * pair, 2, true);
        setup.useDefaultOutputChannels = false;
    });
}

juce::BigInteger AudioProcessorDriver::getMidiInputState() const
{
    juce::BigInteger state;

    if (deviceManager == nullptr)
        return state;

    const auto inputs = juce::MidiInput::getAvailableDevices();

    for (int i = 0; i < inputs.size(); ++i)
        state.setBit (i, deviceManager->isMidiInputDeviceEnabled (inputs[i].identifier));

    return state;
}

void AudioProcessorDriver::setMidiInputState (const juce::BigInteger& state)
{
    if (deviceManager == nullptr)
        return;

    const auto inputs = juce::MidiInput::getAvailableDevices();

    for (int i = 0; i < inputs.size(); ++i)
        deviceManager->setMidiInputDeviceEnabled (inputs[i].identifier, state[i]);
}

void AudioProcessorDriver::resetToDefaultDevice()
{
    if (deviceManager == nullptr)
        return;

    const auto midiInputs = getMidiInputState();
    deviceManager->initialiseWithDefaultDevices (0, 2);
    setMidiInputState (midiInputs);
}

} // namespace orva
