#pragma once

#include <juce_events/juce_events.h>

namespace orva
{

class ModulatorSampler;

/** Has a sampler load and purge its microphone positions, on the message thread and not before other loading is done. */
class AsyncPurger : public juce::AsyncUpdater,
                    private juce::Timer
{
public:
    explicit AsyncPurger (ModulatorSampler& s) : sampler (s) {}
    ~AsyncPurger() override;

private:
    void handleAsyncUpdate() override;
    void timerCallback() override;

    ModulatorSampler& sampler;
};

} // namespace orva
