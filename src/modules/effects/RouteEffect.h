#pragma once

#include "core/effects/ChannelRoutes.h"
#include "core/effects/MasterEffectProcessor.h"

namespace orva
{

/** Adds channels of its synthesiser to others, as the sends of its routing matrix say, also while it is bypassed. Two of
    them around other effects make a send pair with its return. */
class RouteEffect : public MasterEffectProcessor
{
public:
    RouteEffect (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)    { modChains.finalise(); }

    juce::Identifier getType() const override       { return "RouteFX"; }
    juce::String getDescription() const override    { return "A signal chain tool that allows to duplicate and send the signal to other channels to build AUX signal paths."; }

    bool isRunning() const noexcept override        { return getParentProcessor() == nullptr || ! getParentProcessor()->isOff(); }
    bool producesTail() const override              { return false; }
    void clearTail() override                       {}
    void setSoftBypass (bool, bool) override        {}

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void renderMasterBuffer (juce::AudioBuffer<float>&) override;
    void processStereo (juce::AudioBuffer<float>&, int, int) override    {}

private:
    ChannelRoutes routes;
};

} // namespace orva
