/*
 * Wraps a single juce::Reverb as a node. The three setters each hand one field of the engine's
 * parameters to the shared set, and reset clears that same engine.
 */
#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::fx
{

/** The room alone, without the direct sound, for one or two channels. */
class reverb : public OrvaDspBase
{
public:
    reverb();

    /** All from 0 to 1. */
    void setSize (double value)       { set (&juce::Reverb::Parameters::roomSize, value); }
    void setDamping (double value)    { set (&juce::Reverb::Parameters::damping, value); }
    void setWidth (double value)      { set (&juce::Reverb::Parameters::width, value); }

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs&);
    size_t getNumBytesFor (const PrepareSpecs& specs) const noexcept    { return static_cast<size_t> (specs.getNumSamples (0.58)) * sizeof (float); }
    void reset() noexcept                          { engine.reset(); }
    void process (ProcessData&) noexcept;

private:
    // The pointer to member names the one field to change, so the setters share one
    // implementation.
    void set (float juce::Reverb::Parameters::* setting, double value);

    juce::Reverb engine;
};

} // namespace scriptnode::fx
