#pragma once

#include "base/threads/Relaxed.h"

#include <juce_audio_basics/juce_audio_basics.h>

namespace scriptnode::filters
{

/** Gives displays the curve of a filter. */
class CoefficientProvider
{
public:
    virtual ~CoefficientProvider() = default;

    /** Of the first voice, unless the calling thread renders another one. */
    virtual juce::IIRCoefficients getCoefficients() = 0;

    orva::Relaxed<double> sampleRate { 44100.0 };
};

} // namespace scriptnode::filters
