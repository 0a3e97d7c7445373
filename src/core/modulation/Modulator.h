#pragma once

#include "base/events/OrvaEvent.h"
#include "core/modulation/ModulationChainBufferArray.h"
#include "core/tree/Processor.h"

namespace orva
{

/** A module that modulates. It also derives from VoiceModulation, TimeModulation or both. */
class Modulator : public Processor
{
public:
    Modulator (MainController*, const juce::String& id, int numVoices);

    /** Audio thread: every event that reaches the chain, before the values of its time are calculated. */
    virtual void handleOrvaEvent (const OrvaEvent&) = 0;

    /** Passes the colour on to the children, fainter with every level. */
    virtual void setColour (juce::Colour);
    juce::Colour getColour() const override              { return colour; }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    /** The chains that modulate the modulator itself are its children. */
    int getNumInternalChains() const override            { return modChains.size(); }
    int getNumChildProcessors() const override           { return modChains.size(); }
    Processor* getChildProcessor (int index) const override;

    /** Declared and finalised by the constructor of a modulator that has any. */
    ModulationChainBufferArray modChains;

protected:
    /** Every modulation keeps "Intensity" in its tree, and "Bipolar" where its mode has a direction. What is missing
        restores as 1 and true. */
    static void saveIntensity (const Modulation&, juce::ValueTree&);
    static void saveDirection (const Modulation&, juce::ValueTree&);
    static float readIntensity (const juce::ValueTree&);
    static void restoreModulation (Modulation&, const juce::ValueTree&);

private:
    juce::Colour colour;    // transparent: none was chosen
};

} // namespace orva
