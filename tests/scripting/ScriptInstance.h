#pragma once

#include "core/midi/MidiProcessorChain.h"
#include "core/threads/LockHelpers.h"
#include "modules/Modules.h"
#include "scripting/Scripting.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "tests/core/EventRecorder.h"
#include "tests/support/HeadlessInstance.h"

#include <doctest/doctest.h>
#include <map>
#include <mutex>

namespace orva::test
{

/** A module tree of one synthesiser, whose events go through a script module and then a recorder. */
struct ScriptInstance : HeadlessInstance
{
    explicit ScriptInstance (ControllerParts p = {})
        : HeadlessInstance (std::move (p)),
          root (createRoot()),
          script (add (std::make_unique<JavascriptMidiProcessor> (this, "Script"))),
          recorder (add (std::make_unique<EventRecorder> (this)))
    {
        recorder.takeText();
        prepareForPlayback (48000.0, 512);
    }

    template <typename Module>
    Module& add (std::unique_ptr<Module> module)
    {
        auto& result = *module;
        result.setOwnerSynth (&root);
        root.getMidiProcessorChain().getHandler()->add (std::move (module), nullptr);
        return result;
    }

    /** Compiles a script, see setScript, and returns its error. */
    juce::String compile (const juce::String& code)         { return compile (script, code); }

    /** Takes the text of "onInit" and, behind it, whole callbacks such as "function onNoteOn() { ... }". */
    static void setScript (JavascriptProcessor& script, const juce::String& code)
    {
        std::map<int, SnippetDocument*> starts { { code.length(), nullptr } };

        for (int i = 1; i < script.getNumSnippets(); ++i)
        {
            auto& snippet = *script.getSnippet (i);
            snippet.setText (snippet.emptyText);

            if (const auto start = code.indexOf ("function " + snippet.callbackName + "("); start >= 0)
                starts[start] = &snippet;
        }

        script.getSnippet (0)->setText (code.substring (0, starts.begin()->first));

        for (auto start = starts.begin(); start->second != nullptr; ++start)
            start->second->setText (code.substring (start->first, std::next (start)->first));
    }

    /** Compiles the script of another module, and returns its error. */
    static juce::String compile (JavascriptProcessor& module, const juce::String& code)
    {
        setScript (module, code);
        module.compileScript();
        return module.getLastResult().getErrorMessage();
    }

    /** The value of a variable of the script. */
    juce::var get (const juce::String& name)
    {
        const LockHelpers::SafeLock lock (this, LockHelpers::Type::ScriptLock);
        return script.getScriptEngine()->getRootObject().getValue (name);
    }

    /** Renders blocks; the messages go into the first one. */
    void play (std::initializer_list<juce::MidiMessage> messages, int numBlocks = 1)
    {
        juce::AudioBuffer<float> audio (2, 512);
        juce::MidiBuffer midi;

        for (auto& message : messages)
            midi.addEvent (message, 64);

        for (int i = 0; i < numBlocks; ++i)
            renderBlock (audio, midi);
    }

    ModulatorSynthChain& root;
    JavascriptMidiProcessor& script;
    EventRecorder& recorder;

private:
    ModulatorSynthChain& createRoot()
    {
        static std::once_flag once;
        std::call_once (once, [] { registerModules(); registerScripting(); });
        return setRoot (std::make_unique<ModulatorSynthChain> (this, "Root", 16));
    }
};

} // namespace orva::test
