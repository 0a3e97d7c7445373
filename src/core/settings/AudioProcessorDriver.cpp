#include "core/settings/AudioProcessorDriver.h"

#include "core/pools/FrontendHandler.h"
#include "core/settings/SettingIds.h"

namespace orva
{

AudioProcessorDriver::AudioProcessorDriver (juce::AudioDeviceManager* manager) : deviceManager (manager) {}

AudioProcessorDriver::~AudioProcessorDriver()
{
    saveDeviceSettingsAsXml();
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
            state->writeTo (getSettingsFile (SettingIds::AudioSettings));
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

} // namespace orva
