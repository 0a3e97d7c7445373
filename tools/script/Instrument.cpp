#include "tools/script/Instrument.h"

#include <iostream>
#include "core/controller/CodeHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/ProcessorIterator.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tools/resources/InstrumentFiles.h"

#include <juce_gui_extra/juce_gui_extra.h>

namespace
{

/** Deletes it at the end. */
struct TemporaryFolder
{
    TemporaryFolder()   { folder.createDirectory(); }
    ~TemporaryFolder()  { folder.deleteRecursively(); }

    const juce::File folder = juce::File::createTempFile ("instrument");
};

/** The files that the build embeds into the plug-in. */
class Resources
{
public:
    explicit Resources (const juce::File& f) : folder (f) {}

    orva::InstrumentResources get()
    {
        return { load ("preset.frame"), load ("externalFiles.frame"), load ("userPresets.frame"),
                 load ("images.pool"), load ("audioFiles.pool"), load ("sampleMaps.pool"), load ("midiFiles.pool") };
    }

private:
    orva::EmbeddedFile load (const char* name)
    {
        auto& data = *loaded.emplace_back (std::make_unique<juce::MemoryBlock>());

        if (! folder.getChildFile (name).loadFileAsData (data))
            throw std::runtime_error ((folder.getChildFile (name).getFullPathName() + " can't be read").toStdString());

        return { name, static_cast<const char*> (data.getData()), data.getSize() };
    }

    const juce::File folder;
    std::vector<std::unique_ptr<juce::MemoryBlock>> loaded;
};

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
    // Neither finds the user's settings and samples, nor changes them.
    const TemporaryFolder home, made;
    setenv ("HOME", home.folder.getFullPathName().toRawUTF8(), 1);

    if (folder.getChildFile ("preset.xml").existsAsFile())
        orva::makeResources (folder, made.folder, folder.getChildFile ("maps"));

    Resources resources (folder.getChildFile ("preset.xml").existsAsFile() ? made.folder : folder);
    const auto plugin = orva::createFrontendProcessor (resources.get());
    playNote (*plugin);

    // Errors arrive in the console, and in the log, soon.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (100);
    const auto hasErrors = plugin->getCodeHandler().getConsoleDocument().getAllContent().contains ("! ");

    for (const auto& expression : expressions)
        printValue (*plugin, expression);

    return hasErrors ? 1 : 0;
}
catch (const std::exception& error)
{
    std::cerr << error.what() << std::endl;
    return 1;
}
