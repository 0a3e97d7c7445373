#pragma once

#include "core/modulation/VoiceStartModulator.h"

namespace orva
{

/** The same value for every voice: what the intensity leaves of a gain, or what it adds to a pitch. */
class ConstantModulator : public VoiceStartModulator
{
public:
    ConstantModulator (MainController* controller, const juce::String& id, int voices, Mode m)
        : Modulation (m), VoiceStartModulator (controller, id, voices, m)
    {
        addAttributes ({}, 0.0f);
    }

    juce::Identifier getType() const override       { return "Constant"; }
    juce::String getDescription() const override    { return "creates a constant modulation signal (1.0)."; }

    float calculateVoiceStartValue (const OrvaEvent&) override    { return getMode() == GainMode ? 0.0f : 1.0f; }
};

} // namespace orva
