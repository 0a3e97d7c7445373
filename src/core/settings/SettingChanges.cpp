#include "core/settings/OrvaSettings.h"

#include "base/prompts/UserPrompt.h"
#include "base/system/FileReplacement.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "core/logging/DebugLogger.h"
#include "core/settings/AudioProcessorDriver.h"
#include "core/settings/AutoSaver.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

using OrvaSettings::Data;

/** A name that isn't in the list lets no channel through. */
static void selectMidiChannel (MainController& controller, const juce::String& name)
{
    const auto index = MidiChannelFilterData::getChannelNames().indexOf (name);

    if (auto* root = controller.getMainSynthChain())
        controller.getGlobalSettingManager().chooseMidiChannels (*root, index >= 0 ? 1 << index : 0);
}

static void enableCallStacks (MainController& controller, bool shouldBeEnabled)
{
    TypedProcessorList<ScriptModule> scripts (getRootProcessor (&controller));

    while (auto* script = scripts.getNextProcessor())
        script->setCallStackEnabled (shouldBeEnabled);
}

static void restartAutoSaver (AutoSaver& autoSaver, const Data& settings)
{
    if (settings.getSetting (SettingIds::EnableAutosave))
        autoSaver.restart (settings.getSetting (SettingIds::AutosaveInterval));
    else
        autoSaver.stopTimer();
}

/** Writes what the nodes of the framework are compiled with. Without its sources there is nothing to do. */
static void includeCustomNodes (const MainController& controller, const juce::String& frameworkPath, const juce::String& nodePath)
{
    if (! juce::File::isAbsolutePath (frameworkPath))
        return;

    const juce::File framework (frameworkPath);
    const auto& writeIncludes = controller.getParts().writeNodeIncludes;
    juce::String text;

    if (framework.isDirectory())
    {
        Data::customNodeFolder = juce::File::isAbsolutePath (nodePath) ? juce::File (nodePath) : juce::File();

        if (Data::customNodeFolder.isDirectory() && writeIncludes != nullptr)
            text = writeIncludes (Data::customNodeFolder);
    }

    replaceFileWithText (framework.getChildFile ("ov_modules/nodes/CustomNodeInclude.cpp"), text);
}

//==============================================================================
static void reportBrokenDevice (MainController& controller)
{
    controller.getUserPrompt().showMessage ("Error initialising driver", "The audio driver could not be opened. The default settings will be loaded.",
                                            UserPrompt::Icon::error, [weak = WeakReference<MainController> (&controller)]
    {
        if (auto* driver = weak != nullptr ? AudioProcessorDriver::find (*weak) : nullptr)
            driver->resetToDefaultDevice();
    });
}

static void changeDevice (MainController& controller, AudioProcessorDriver& driver, const juce::Identifier& id, const juce::String& name)
{
    if (name.isEmpty())
        return;

    if (id == SettingIds::Driver)
        driver.getDeviceManager()->setCurrentAudioDeviceType (name, true);
    else
        driver.setAudioDevice (name);

    if (driver.getDeviceManager()->getCurrentAudioDevice() == nullptr)
        reportBrokenDevice (controller);

    driver.getSettings().sendChangeMessage();
}

static juce::BigInteger toBits (juce::int64 value)
{
    juce::BigInteger bits (value);
    bits.setNegative (false);
    return bits;
}

static void applyDeviceSetting (MainController& controller, const juce::Identifier& id, const juce::var& value)
{
    auto* driver = AudioProcessorDriver::find (controller);

    if (driver == nullptr)
        return;

    if (id == SettingIds::Driver || id == SettingIds::Device)
        changeDevice (controller, *driver, id, value.toString());
    else if (id == SettingIds::Output)
        driver->setOutputPair (value.toString());
    else if (id == SettingIds::Samplerate)
        driver->setCurrentSampleRate (value.toString().getDoubleValue());
    else if (id == SettingIds::BufferSize)
        driver->setCurrentBufferSize (value.toString().getIntValue());
    else if (id == SettingIds::MidiInput)
        driver->setMidiInputState (toBits (value));
}

//==============================================================================
void Data::applySettingChange (const juce::Identifier& id, const juce::var& newValue)
{
    auto& logger = controller.getDebugLogger();

    if (id == SettingIds::EnableCallstack)
        enableCallStacks (controller, getSetting (id));
    else if (id == SettingIds::CodeFontSize)
        controller.getCodeHandler().codeFontSizeBroadcaster.sendChangeMessage();
    else if (id == SettingIds::EnableAutosave || id == SettingIds::AutosaveInterval)
        restartAutoSaver (controller.getAutoSaver(), *this);
    else if (id == SettingIds::AudioThreadGuardEnabled)
        controller.getKillStateHandler().setGuardWarningsEnabled (newValue);
    else if (id == SettingIds::EnableDebugMode)
        newValue ? logger.enableLogging() : logger.disableLogging();
    else if (id == SettingIds::MidiChannels)
        selectMidiChannel (controller, newValue.toString());
    else if (id == SettingIds::CustomNodePath)
        includeCustomNodes (controller, getSetting (SettingIds::OrvaPath).toString(), newValue.toString());
    else
        applyDeviceSetting (controller, id, newValue);
}

void updateVoiceLimits (MainController* controller)
{
    TypedProcessorList<ModulatorSynth> synths (controller->getMainSynthChain());

    // Each works out its limit when it is set.
    while (auto* synth = synths.getNextProcessor())
        synth->setAttribute (ModulatorSynth::VoiceLimit, synth->getAttribute (ModulatorSynth::VoiceLimit), juce::dontSendNotification);
}

} // namespace orva
