#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

class EffectProcessor;

/** A module that hosts one effect, which is exchanged by name while it plays. Not for the audio thread. */
class EffectSlot
{
public:
    virtual ~EffectSlot() = default;

    /** False when the slot offers no such type: then it is empty. */
    virtual bool setEffect (const juce::String& typeId) = 0;
    virtual void clearEffect() = 0;

    /** Also an empty slot has one, which does nothing. */
    virtual EffectProcessor* getCurrentEffect() = 0;

    /** Both effects go on playing in their new places. */
    virtual void swapEffects (EffectSlot& other) = 0;
};

} // namespace orva
