#pragma once

#include "scripting/objects/ModuleHandle.h"

namespace orva
{

class EffectSlot;

namespace ScriptingObjects
{

/** A script's handle on a slot for effects. */
class ScriptingSlotFX : public ModuleHandle
{
public:
    /** The module is an EffectSlot, or null. */
    ScriptingSlotFX (ProcessorWithScriptingContent*, Processor* module);

    juce::Identifier getObjectName() const override     { return "SlotFX"; }

    /** These two return a handle on the effect that the slot holds then. */
    juce::var setEffect (const juce::String& type);
    juce::var getCurrentEffect();

    void clear();

    /** Exchanges the effects of two slots. */
    void swap (const juce::var& otherSlot);

private:
    EffectSlot* getSlot() const;

    /** None while a state is opened, which has put the effects where they were, with their settings. */
    EffectSlot* getSlotToChange() const;

    /** A handle on the effect that the slot holds; on nothing without one. */
    juce::var createHandleOfEffect() const;
};

} // namespace ScriptingObjects
} // namespace orva
