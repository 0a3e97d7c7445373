#pragma once

#include "base/events/OrvaEventBuffer.h"
#include "core/controller/RootChain.h"
#include "core/threads/ScriptTaskTarget.h"
#include "core/tree/Processor.h"

namespace orva::test
{

/** A module that does nothing, and takes script tasks. */
class TestScriptModule : public Processor,
                         public ScriptTaskTarget
{
public:
    explicit TestScriptModule (MainController* controller) : Processor (controller, "Test", 1) {}

    juce::Identifier getType() const override                            { return "Test"; }
    juce::String getDescription() const override                         { return {}; }
    Processor* getChildProcessor (int) const override                    { return nullptr; }
    int getNumChildProcessors() const override                           { return 0; }

    Processor* getTaskProcessor() noexcept override                      { return this; }
    void extendTimeOut (int milliseconds) override                       { extension += milliseconds; }
    juce::Result getLastResult() const override                          { return juce::Result::ok(); }

    std::atomic<int> extension { 0 };
};

/** Plays one long sound: a ramp that counts the rendered samples, up to what still is a sound. It is silent from the end of its fade until it is reset. */
class TestRoot : public RootChain
{
public:
    explicit TestRoot (MainController* controller) : module (controller) {}

    Processor* getRootProcessor() noexcept override                      { return &module; }
    void fadeOutAllVoices() override                                     { blocksLeft = 3; }
    void resetVoicesNow() override                                       { blocksLeft = -1; }
    bool isSounding() const override                                     { return blocksLeft != 0; }
    int countActiveVoices() const override                               { return isSounding() ? 1 : 0; }
    int getNumRenderChannels() const override                            { return numChannels; }
    void prepareToPlay (double newRate, int newSize) override            { sampleRate = newRate; blockSize = newSize; }

    void renderBlock (juce::AudioBuffer<float>& output, const OrvaEventBuffer& events) override
    {
        isRendering = true;

        for (const auto& event : events)
            received.push_back ({ numRendered + event.getTimeStamp(), event });

        for (int i = 0; i < output.getNumSamples() && isSounding(); ++i)
            for (int channel = 0; channel < output.getNumChannels(); ++channel)
                output.addSample (channel, i, (float) ((numRendered + i) % 1000000));

        largestBlock = juce::jmax (largestBlock, output.getNumSamples());
        allOnRaster = allOnRaster && output.getNumSamples() % 8 == 0;
        numRendered += output.getNumSamples();

        if (blocksLeft > 0)
            --blocksLeft;

        if (whileRendering != nullptr)
            whileRendering();

        isRendering = false;
    }

    void skipBlock (const OrvaEventBuffer&, int numSamples) override
    {
        numRendered += numSamples;
        juce::Thread::sleep (millisecondsToSkip);
    }

    struct Received
    {
        int position;
        OrvaEvent event;
    };

    TestScriptModule module;
    std::function<void()> whileRendering;
    std::atomic<bool> isRendering { false };
    std::atomic<int> blocksLeft { -1 };    // negative: plays on
    std::vector<Received> received;
    int numRendered = 0, millisecondsToSkip = 0, largestBlock = 0, numChannels = 2, blockSize = 0;
    double sampleRate = 0.0;
    bool allOnRaster = true;
};

} // namespace orva::test
