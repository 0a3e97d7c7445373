#pragma once

#include "scripting/engine/api/AssignableObject.h"
#include "scripting/objects/ModuleHandle.h"

namespace orva
{

class Modulation;
class Modulator;

namespace ScriptingObjects
{

/** A script's handle on a modulator, or on a modulation chain. Scripts may write `lfo["Frequency"] = 2`. */
class ScriptingModulator : public ModuleWithChainsHandle,
                           public AssignableObject
{
public:
    ScriptingModulator (ProcessorWithScriptingContent*, Modulator*);

    juce::Identifier getObjectName() const override     { return "Modulator"; }
    juce::String getDebugValue() const override         { return juce::String (getCurrentLevel(), 2); }

    /** From -12 to 12 semitones for a pitch modulator, from 0 to 1 for the gain, else from -1 to 1. */
    void setIntensity (float);
    float getIntensity() const;
    float getCurrentLevel() const                       { return ModuleWithChainsHandle::getCurrentLevel (true); }

    /** Nothing when the modulator has no curves. */
    juce::var asTableProcessor() const;

    int indexForKey (const juce::var& key) const override;
    juce::var readAtIndex (int) const override          { return 1.0; }
    void writeAtIndex (int index, const juce::var& newValue) override       { setAttribute (index, newValue); }

private:
    Modulation* const modulation;   // a face of the module: as valid as the module is
};

} // namespace ScriptingObjects
} // namespace orva
