#pragma once

#include "base/events/OrvaEvent.h"
#include "core/modulation/Modulation.h"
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

    int getNumChildProcessors() const override           { return 0; }
    Processor* getChildProcessor (int) override          { return nullptr; }
    const Processor* getChildProcessor (int) const override    { return nullptr; }

protected:
    /** "Intensity", and "Bipolar" where the mode has a direction. */
    static void saveModulation (const Modulation&, juce::ValueTree&);
    static void restoreModulation (Modulation&, const juce::ValueTree&);

private:
    juce::Colour colour;    // transparent: none was chosen

    JUCE_DECLARE_WEAK_REFERENCEABLE (Modulator)
};

} // namespace orva
