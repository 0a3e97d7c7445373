#include "core/controller/BlockRenderer.h"

#include "core/controller/MainController.h"
#include "core/controller/RootChain.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/ProcessorIterator.h"
#include "core/tree/ScriptModule.h"
#include "dsp/RateFactor.h"

namespace orva
{

/** Keeps blocks silent without holding the audio lock, so that allocations may take their time. */
class BlockRenderer::ScopedPause
{
public:
    explicit ScopedPause (BlockRenderer& r) : renderer (r)
    {
        ++renderer.numPauses;

        // A block that has begun ends first.
        const LockHelpers::SafeLock lock (&renderer.controller, LockHelpers::Type::AudioLock);
    }

    ~ScopedPause()    { --renderer.numPauses; }

private:
    BlockRenderer& renderer;
};

//==============================================================================
void BlockRenderer::prepare (double newSampleRate, int newBlockSize)
{
    const ScopedPause pause (*this);

    hostSampleRate = newSampleRate > 0.0 ? newSampleRate : 0.0;     // NaN isn't even equal to itself, and modules compare their rates
    hostBlockSize = newBlockSize;

    if (clock.restart (hostSampleRate))
        incomingEvents.audioWasStopped();

    // At once: a song that is exported begins with the first block.
    if (auto* root = controller.getRootChain(); root != nullptr && needsOtherOversampler (*root))
        makeOversampler (*root);

    allocateBuffers();
    prepareTree();
}

void BlockRenderer::allocateBuffers()
{
    const juce::ScopedLock sl (bufferLock);
    const auto* root = controller.getRootChain();
    const auto numSamples = hostBlockSize + 2 * raster;

    rendered.setSize (root != nullptr ? root->getNumRenderChannels() : 2, numSamples);
    rendered.clear();
    incomingEvents.prepare();

    if (oversampler != nullptr)
        oversampler->initProcessing ((size_t) numSamples);
}

void BlockRenderer::prepareTree()
{
    auto* root = controller.getRootChain();

    if (root == nullptr || hostSampleRate <= 0.0 || hostBlockSize <= 0)
        return;

    {
        // Other threads may be changing modules, samples and voices. Blocks are silent anyway, so it may be held for some milliseconds.
        const LockHelpers::SafeLock lock (&controller, LockHelpers::Type::AudioLock);

        // Notes that go on would have the wrong pitch, and buffers that are made anew.
        root->resetVoicesNow();
        root->prepareToPlay (getSampleRate(), (hostBlockSize + raster - 1) / raster * raster * oversamplingFactor);
    }

    if (auto* processor = root->getRootProcessor())
    {
        const LockHelpers::SafeLock iteratorLock (&controller, LockHelpers::Type::IteratorLock);
        const LockHelpers::SafeLock audioLock (&controller, LockHelpers::Type::AudioLock);
        processor->setFlagRecursive (true);
    }

    for (TypedProcessorList<ScriptModule> scripts (root->getRootProcessor()); auto* script = scripts.getNextProcessor();)
        script->treeWasPrepared();
}

/** Any thread: once the instrument is silent. */
void BlockRenderer::prepareTreeSoon (RootChain& root)
{
    controller.getKillStateHandler().deferToThread (root.getRootProcessor(), [this] (Processor*)
    {
        const ScopedPause pause (*this);
        prepareTree();
        return SafeFunctionCall::Status::OK;
    }, KillStateHandler::TargetThread::SampleLoadingThread);
}

void BlockRenderer::refreshChannels()
{
    if (controller.getRootChain() == nullptr)
        return;

    const ScopedPause pause (*this);

    if (! refreshOversampling())
        allocateBuffers();
}

//==============================================================================
bool BlockRenderer::setMinimumSampleRate (double newRate)
{
    minimumSampleRate = juce::jlimit (1.0, 384000.0, newRate);
    return refreshOversampling();
}

int BlockRenderer::findOversamplingFactor (double rateOfHost) const noexcept
{
    const auto wanted = (int) (minimumSampleRate / rateOfHost);
    return juce::jlimit (1, maxOversampling, juce::nextPowerOfTwo (juce::jmax (1, wanted)));
}

int BlockRenderer::getHostFactor() const noexcept
{
    const auto factor = juce::jmax (1.0, getRateFactor (hostSampleRate));
    return juce::jmax (1, juce::roundToInt (factor * oversamplingFactor / findOversamplingFactor (hostSampleRate / factor)));
}

bool BlockRenderer::needsOtherOversampler (const RootChain& root) const noexcept
{
    if (hostSampleRate <= 0.0)
        return false;

    const auto fitsChannels = oversamplingFactor == 1 || numOversampledChannels == root.getNumRenderChannels();
    return findOversamplingFactor (hostSampleRate) != oversamplingFactor || ! fitsChannels;
}

bool BlockRenderer::refreshOversampling()
{
    auto* root = controller.getRootChain();

    if (root == nullptr || ! needsOtherOversampler (*root))
        return false;

    incomingEvents.requestAllNotesOff();
    controller.getKillStateHandler().deferToThread (root->getRootProcessor(), [this] (Processor*)
    {
        // The host may have started anew meanwhile, and everything is as it should be.
        if (auto* presentRoot = controller.getRootChain(); presentRoot != nullptr && needsOtherOversampler (*presentRoot))
        {
            const ScopedPause pause (*this);
            const auto previousFactor = oversamplingFactor.load();
            makeOversampler (*presentRoot);
            allocateBuffers();

            if (oversamplingFactor != previousFactor)
                prepareTree();
        }

        return SafeFunctionCall::Status::OK;
    }, KillStateHandler::TargetThread::SampleLoadingThread);

    return true;
}

/** Within a pause. The buffers and the tree have to be prepared afterwards. */
void BlockRenderer::makeOversampler (const RootChain& root)
{
    const auto factor = findOversamplingFactor (hostSampleRate);
    const auto numChannels = root.getNumRenderChannels();
    std::unique_ptr<Oversampler> next;

    if (factor > 1)
        next = std::make_unique<Oversampler> ((size_t) numChannels, (size_t) std::log2 (factor), Oversampler::filterHalfBandPolyphaseIIR, true);

    const juce::ScopedLock sl (bufferLock);
    std::swap (oversampler, next);
    numOversampledChannels = numChannels;
    oversamplingFactor = factor;
}

} // namespace orva
