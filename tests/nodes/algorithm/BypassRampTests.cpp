#include "nodes/algorithm/BypassRamp.h"

#include <doctest/doctest.h>

using namespace scriptnode;

namespace
{
/** A node that turns 1 into 0, behind a ramp: what comes out is 1 minus its gain. */
struct SilencingNode
{
    explicit SilencingNode (bool isPolyphonic, int blockSize = 512) : threads (isPolyphonic)
    {
        ramp.prepare ({ 1, blockSize, 1000.0, &threads.voiceIndex });
    }

    /** Renders samples of 1, as a block or as frames. */
    std::vector<float> render (int numSamples, bool asBlock, int voice = 0)
    {
        const ScopedVoice scope (threads, voice);
        std::vector<float> samples (static_cast<size_t> (numSamples), 1.0f);

        if (asBlock)
        {
            auto* channel = samples.data();
            ProcessData block { &channel, 1, numSamples };
            ramp.process (block, [] (ProcessData& b) { b.multiply (0.0f); }, [this] { ++numTimesForgotten; });
        }
        else
        {
            for (auto& sample : samples)
                ramp.processFrame (&sample, 1, [] (float* frame, int) { *frame = 0.0f; }, [this] { ++numTimesForgotten; });
        }

        return samples;
    }

    NetworkThreads threads;
    BypassRamp ramp;
    int numTimesForgotten = 0;
};
} // namespace

TEST_CASE ("A bypassed node fades for 20 ms, in blocks and in frames")
{
    for (const auto asBlock : { true, false })
    {
        CAPTURE (asBlock);
        SilencingNode node (false);
        CHECK (node.render (4, asBlock) == std::vector (4, 0.0f));

        node.ramp.setBypassed (true);
        CHECK (node.ramp.isBypassed());
        auto out = node.render (10, asBlock);
        CHECK (out[0] == doctest::Approx (0.05));
        CHECK (out[9] == doctest::Approx (0.5));

        // Back from half the way, in a whole ramp again
        node.ramp.setBypassed (false);
        out = node.render (21, asBlock);
        CHECK (out[0] == doctest::Approx (0.475));
        CHECK (out[18] == doctest::Approx (0.025));
        CHECK (out[19] == 0.0f);
        CHECK (out[20] == 0.0f);
        CHECK (node.numTimesForgotten == 0);

        // From silence, the node must not know what it heard before
        node.ramp.setBypassed (true);
        node.render (20, asBlock);
        node.ramp.setBypassed (false);
        node.render (20, asBlock);
        CHECK (node.numTimesForgotten == 1);
    }
}

TEST_CASE ("Each voice fades for itself, and a new one has no fade")
{
    SilencingNode node (true);
    node.ramp.setBypassed (true);

    CHECK (node.render (20, true, 3).back() == 1.0f);
    CHECK (node.render (1, true, 4).front() == doctest::Approx (0.05));

    {
        const ScopedVoice scope (node.threads, 5);
        node.ramp.reset();
    }

    CHECK (node.render (1, true, 5).front() == 1.0f);
    CHECK (node.render (1, true, 4).front() == doctest::Approx (0.1));
}

TEST_CASE ("What ends a fade")
{
    SilencingNode node (false, 4);
    node.ramp.setBypassed (true);

    SUBCASE ("another ramp time, which holds from then on")
    {
        CHECK (node.render (2, true).back() == doctest::Approx (0.1));
        node.ramp.setRampTime (2000.0);
        CHECK (node.render (1, true).front() == 1.0f);
        node.ramp.setBypassed (false);
        CHECK (node.render (1, true).front() == doctest::Approx (0.999));
    }

    SUBCASE ("no time")
    {
        node.ramp.setRampTime (std::nan (""));
        CHECK (node.render (1, true).front() == 1.0f);
    }

    SUBCASE ("a block longer than announced")
    {
        CHECK (node.render (5, true) == std::vector (5, 1.0f));
    }
}
