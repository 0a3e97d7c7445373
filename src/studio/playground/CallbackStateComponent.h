#pragma once

#include "markdown/renderer/MarkdownRenderer.h"
#include "snex/runtime/CallbackCollection.h"

namespace snex::jit
{

/** Says which callbacks a program has, and for what they were prepared. The program may run on another thread. */
class CallbackStateComponent final : public juce::Component,
                                     public CallbackCollection::Listener,
                                     private juce::AsyncUpdater
{
public:
    CallbackStateComponent();
    ~CallbackStateComponent() override          { cancelPendingUpdate(); }

    void initialised (const CallbackCollection&) override;
    void prepare (double sampleRate, int blockSize, int numChannels) override;

    void setFrameProcessing (bool isPerFrame);

    void paint (juce::Graphics&) override;
    void resized() override                     { updateText(); }

private:
    void handleAsyncUpdate() override           { updateText(); }
    void updateText();

    std::atomic<double> sampleRate { 0.0 };
    std::atomic<int> blockSize { 0 }, numChannels { 0 };
    std::atomic<int> bestFrameCallback { CallbackCollection::None }, bestBlockCallback { CallbackCollection::None };
    bool frameProcessing = false;
    orva::MarkdownRenderer renderer;
};

} // namespace snex::jit
