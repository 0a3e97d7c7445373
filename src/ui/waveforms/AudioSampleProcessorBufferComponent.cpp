#include "ui/waveforms/AudioSampleProcessorBufferComponent.h"

#include "core/data/AudioSampleProcessor.h"

namespace orva
{

AudioSampleProcessorBufferComponent::AudioSampleProcessorBufferComponent (MainController* mc, Processor* p) : AudioSampleBufferComponentBase (mc)
{
    setConnectedModule (p);
}

AudioSampleProcessor* AudioSampleProcessorBufferComponent::getPlayer() const
{
    return dynamic_cast<AudioSampleProcessor*> (module.get());
}

void AudioSampleProcessorBufferComponent::setConnectedModule (Processor* newModule)
{
    if (module != nullptr)
        module->removeChangeListener (this);

    module = newModule;

    if (module != nullptr)
        module->addChangeListener (this);

    if (auto* player = getPlayer())
        player->lookForMissingFile();

    updateFromSource();
}

void AudioSampleProcessorBufferComponent::updateFromSource()
{
    auto* player = getPlayer();

    if (player == nullptr)
        return updateBuffer ({});

    auto [data, reference, range, loop, isLoopEnabled] = player->getDisplayedFile();

    if (loop.isEmpty())
        loop = range;

    if (isLoopEnabled)
        range.setEnd (juce::jlimit (range.getStart(), range.getEnd(), loop.getEnd()));

    updateBuffer ({ std::move (data), reference, range, isLoopEnabled ? loop.getIntersectionWith (range) : juce::Range<int>() });
}

void AudioSampleProcessorBufferComponent::setPositionVisible (bool shouldBeVisible)
{
    if (shouldBeVisible)
        startTimer (50);
    else
        stopTimer();
}

void AudioSampleProcessorBufferComponent::timerCallback()
{
    if (getPlayer() != nullptr)
        setPlaybackPosition (module->displayInputValue);
}

//==============================================================================
void AudioSampleProcessorBufferComponent::setFile (const juce::String& reference)
{
    if (auto* player = getPlayer())
        player->setLoadedFile (reference);
}

void AudioSampleProcessorBufferComponent::setRange (juce::Range<int> range)
{
    auto* player = getPlayer();

    if (player == nullptr)
        return;

    // What lies behind the loop isn't shown, but stays.
    if (const auto file = player->getDisplayedFile(); file.loopEnabled && range.getEnd() == file.loopRange.getEnd())
        range.setEnd (juce::jmax (range.getEnd(), file.range.getEnd()));

    player->setRange (range);
}

} // namespace orva
