#include "plugin/FrontendFactory.h"

#include <mutex>
#include "base/compression/Dictionaries.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/FactoryPresets.h"
#include "modules/Modules.h"
#include "plugin/FrontendProcessor.h"
#include "nodes/Nodes.h"
#include "ui/wrappers/Wrappers.h"
#include "sampler/Sampler.h"
#include "scripting/Scripting.h"

namespace orva
{

static void registerEverything()
{
    static std::once_flag once;
    std::call_once (once, []
    {
        registerModules();
        registerSampler();
        registerScripting();
        scriptnode::registerNodes();
        registerComponentWrappers();
    });
}

/** Invalid when the frame can't be expanded. */
template <typename DictionaryProvider>
static juce::ValueTree expandTree (const EmbeddedFile& frame)
{
    juce::ValueTree tree;
    zstd::ZCompressor<DictionaryProvider> (zstd::ZCompressorBase::decompressOnly).expand (juce::MemoryBlock (frame.data, frame.size), tree);
    return tree;
}

static FrontendProcessor::Stream openPool (const EmbeddedFile& pool)
{
    return std::make_unique<juce::MemoryInputStream> (pool.data, pool.size, false);
}

/** Only on the first start: what the user has made of them since stays. */
static juce::Result installFactoryPresets (const EmbeddedFile& userPresets)
{
    const auto folder = FrontendHandler::getUserPresetDirectory();
    return folder.isDirectory() ? juce::Result::ok() : extractFactoryPresets (expandTree<UserPresetDictionaryProvider> (userPresets), folder);
}

/** Without its samples the instrument stays silent. Reading the settings has checked for them, if an earlier start hadn't
    found them. */
static void startPlaying (FrontendProcessor& processor)
{
    auto& samples = processor.getSampleManager();
    samples.setDiskMode (processor.diskMode);
    samples.getFileHandler().applySampleCheckResult();
}

std::unique_ptr<FrontendProcessor> createFrontendProcessor (const InstrumentResources& resources)
{
    // The host's thread is not the one on which timers run: none may see a half-built instance.
    const juce::MessageManagerLock lock;
    registerEverything();

    // Before the scripts start, since they may write into that folder.
    const auto installed = installFactoryPresets (resources.userPresets);

    const auto preset = expandTree<PresetDictionaryProvider> (resources.preset);
    const auto externalFiles = expandTree<JavascriptDictionaryProvider> (resources.externalFiles);

    auto processor = std::make_unique<FrontendProcessor> (preset, openPool (resources.images), openPool (resources.audioFiles),
                                                          openPool (resources.sampleMaps), openPool (resources.midiFiles), &externalFiles);

    // Without a place for presets the instrument still plays.
    if (installed.failed())
        processor->postOverlayMessage (OverlayMessageBroadcaster::CustomError, installed.getErrorMessage());

    processor->loadGlobalSettings (processor.get());
    updateVoiceLimits (processor.get());
    startPlaying (*processor);
    return processor;
}

} // namespace orva
