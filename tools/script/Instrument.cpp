#include "tools/script/Instrument.h"

#include <iostream>
#include "core/controller/CodeHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/ProcessorIterator.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tools/script/OpenedInstrument.h"

#include <juce_gui_extra/juce_gui_extra.h>

namespace
{

void playNote (orva::FrontendProcessor& plugin)
{
    juce::AudioBuffer<float> audio (plugin.getTotalNumOutputChannels(), 512);
    juce::MidiBuffer midi;
    plugin.prepareToPlay (44100.0, 512);

    for (int block = 0; block < 40; ++block)
    {
        midi.clear();

        if (block == 10)
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 0);

        if (block == 20)
            midi.addEvent (juce::MidiMessage::noteOff (1, 60), 0);

        plugin.processBlock (audio, midi);
    }
}

/** The functions that draw the interface run when it is drawn. */
void drawInterface (orva::FrontendProcessor& plugin)
{
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin.createEditor());

    if (editor == nullptr)
        return;

    // The first drawing may ask for more
    for (int i = 0; i < 2; ++i)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
        editor->createComponentSnapshot (editor->getLocalBounds());
    }
}

orva::JavascriptMidiProcessor* findInterface (orva::FrontendProcessor& plugin)
{
    orva::JavascriptMidiProcessor* first = nullptr;

    for (orva::Processor::Iterator<orva::JavascriptMidiProcessor> scripts (plugin.getMainSynthChain()); auto* script = scripts.getNextProcessor();)
    {
        if (script->isFront())
            return script;

        if (first == nullptr)
            first = script;
    }

    return first;
}

void printValue (orva::FrontendProcessor& plugin, const juce::String& expression)
{
    auto* script = findInterface (plugin);

    if (script == nullptr)
        throw std::runtime_error ("The instrument has no script");

    const orva::LockHelpers::SafeLock lock (&plugin, orva::LockHelpers::Type::ScriptLock);
    auto result = juce::Result::ok();
    const auto value = script->getScriptEngine()->evaluate (expression, &result);

    if (result.failed())
        throw std::runtime_error (result.getErrorMessage().toStdString());

    std::cout << (value.isObject() ? orva::DebugableObjectBase::getTextForValue (value) : value.toString()) << std::endl;
}

} // namespace

int runInstrument (const juce::File& folder, const juce::StringArray& expressions)
try
{
    const TemporaryFolder home;     // scripts that run in a build write nothing into the user's
    home.useAsHome();
    OpenedInstrument instrument ({ .instrument = folder, .maps = {}, .home = {} });
    auto& plugin = instrument.getPlugin();
    playNote (plugin);
    drawInterface (plugin);

    // Errors arrive in the console, and in the log, soon.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
    bool hasErrors = false;

    for (const auto& line : juce::StringArray::fromLines (plugin.getCodeHandler().getConsoleDocument().getAllContent()))
    {
        if (line.startsWith ("! ") || line.contains (":! "))
            hasErrors = true;       // printed already
        else if (line.isNotEmpty())
            std::cout << line.trim() << std::endl;
    }

    for (const auto& expression : expressions)
        printValue (plugin, expression);

    return hasErrors ? 1 : 0;
}
catch (const std::exception& error)
{
    std::cerr << error.what() << std::endl;
    return 1;
}
