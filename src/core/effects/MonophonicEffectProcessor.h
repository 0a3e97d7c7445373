#pragma once

#include "core/effects/EffectProcessor.h"

namespace orva
{

/** Works on the sum of its synthesiser, and hears of the voices that start, stop and end. */
class MonophonicEffectProcessor : public EffectProcessor
{
public:
    using EffectProcessor::EffectProcessor;

    virtual void startMonoVoice (const OrvaEvent&) = 0;
    virtual void stopMonoVoice() = 0;
    virtual void resetMonoVoice() = 0;
};

} // namespace orva
