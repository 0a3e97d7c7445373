#pragma once

#include "scripting/api/Engine.h"
#include "scripting/api/Message.h"
#include "scripting/api/Synth.h"
#include "scripting/content/Content.h"
#include "scripting/processors/ScriptBaseMidiProcessor.h"

namespace orva
{

class ModulatorSampler;

/** A MIDI processor with the callbacks and controls of a script that is written in C++: it needs no text and no engine.

    `onInit` declares the controls; it runs when the module gets its synthesiser and before each restore, and finds the controls
    of the run before. Keys may be held meanwhile: it forgets none. The event callbacks use `message` and `synth` as a script does.

    Event callbacks run on the audio thread and `onControl` on whichever thread moves the control: what both use is `Relaxed`. */
class HardcodedScriptProcessor : public ScriptBaseMidiProcessor
{
public:
    HardcodedScriptProcessor (MainController*, const juce::String& id);

    void setOwnerSynth (ModulatorSynth*) override;
    void restoreFromValueTree (const juce::ValueTree&) override;
    void processEvent (OrvaEvent&) override;
    void controlCallback (ScriptingApi::ScriptComponent*, const juce::var& value) override;

protected:
    using ScriptComponent = ScriptingApi::ScriptComponent;

    virtual void onInit() {}
    virtual void onNoteOn() {}
    virtual void onNoteOff() {}

    /** Also for pitch bend (number 128) and aftertouch (129). */
    virtual void onController() {}

    virtual void onTimer (int /*timestamp*/) {}
    virtual void onAllNotesOff() {}
    virtual void onControl (ScriptComponent&, double /*newValue*/) {}

    /** Adds a control, or finds the one of an earlier `onInit`, and gives it a text. */
    template <class Component>
    juce::ReferenceCountedObjectPtr<Component> add (const juce::Identifier& name, int x, int y, const juce::String& text = {})
    {
        auto* component = content().add<Component> (name, x, y);

        if (text.isNotEmpty())
            component->setScriptObjectPropertyWithChangeMessage ("text", text);

        return component;
    }

    ScriptingApi::Content& content() const              { return *getScriptingContent(); }
    static double valueOf (const ScriptComponent& c)    { return static_cast<double> (c.getValue()); }

    /** The synthesiser, if it is a sampler. */
    ModulatorSampler* getSampler() const;

    const ScriptingApi::Message::Ptr message;
    const ScriptingApi::Engine::Ptr engine;
    ScriptingApi::Synth::Ptr synth;         // null until the module has its place
};

} // namespace orva
