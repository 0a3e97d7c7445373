#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** A small stereo algorithm whose parameters go from 0 to 1. One thread does everything. */
class MdaEffect
{
public:
    virtual ~MdaEffect() = default;

    /** Adds what becomes of the input to the output. */
    virtual void process (const float* const* inputs, float* const* outputs, int numSamples) = 0;

    /** Writes it there. Both may be the same channels. */
    virtual void processReplacing (const float* const* inputs, float* const* outputs, int numSamples) = 0;

    virtual void setParameter (int index, float value) = 0;
    virtual float getParameter (int index) const = 0;

    virtual juce::String getParameterName (int index) const = 0;
    virtual juce::String getParameterLabel (int index) const = 0;

    /** The value in the unit of the label. */
    virtual juce::String getParameterDisplay (int index) const = 0;

    virtual int getNumParameters() const = 0;
    virtual juce::String getEffectName() const = 0;

    /** Forgets what sounded. */
    virtual void reset() = 0;

    virtual void setSampleRate (double newRate)     { sampleRate = newRate; }

protected:
    double sampleRate = -1.0;
};

} // namespace orva
