#include "core/settings/OrvaSettings.h"

#include "core/controller/MainController.h"
#include "core/logging/DebugLogger.h"
#include "core/settings/AudioProcessorDriver.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"

namespace orva
{

/** A name that isn't in the list lets no channel through. */
static void selectMidiChannel (MainController& controller, const juce::String& name)
{
    const auto index = MidiChannelFilterData::getChannelNames().indexOf (name);

    if (auto* root = controller.getMainSynthChain())
        root->setChannelFilter (index >= 0 ? 1 << index : 0);
}

/** Does nothing without an audio device of our own. */
static void changeDevice (AudioProcessorDriver& driver, const juce::Identifier& id, const juce::String& value)
{
    if (id == SettingIds::Samplerate)
        driver.setCurrentSampleRate (value.getDoubleValue());
    else if (id == SettingIds::BufferSize)
        driver.setCurrentBufferSize (value.getIntValue());
    else if (id == SettingIds::Device && value.isNotEmpty())
        driver.setAudioDevice (value);
}

void OrvaSettings::Data::applySettingChange (const juce::Identifier& id, const juce::var& newValue)
{
    auto& logger = controller.getDebugLogger();

    if (id == SettingIds::AudioThreadGuardEnabled)
        controller.getKillStateHandler().setGuardWarningsEnabled (newValue);
    else if (id == SettingIds::EnableDebugMode)
        newValue ? logger.enableLogging() : logger.disableLogging();
    else if (id == SettingIds::MidiChannels)
        selectMidiChannel (controller, newValue.toString());
    else if (auto* driver = dynamic_cast<AudioProcessorDriver*> (&controller.getGlobalSettingManager()))
        changeDevice (*driver, id, newValue.toString());
}

void updateVoiceLimits (MainController* controller)
{
    TypedProcessorList<ModulatorSynth> synths (controller->getMainSynthChain());

    // Each works out its limit when it is set.
    while (auto* synth = synths.getNextProcessor())
        synth->setAttribute (ModulatorSynth::VoiceLimit, synth->getAttribute (ModulatorSynth::VoiceLimit), juce::dontSendNotification);
}

} // namespace orva
