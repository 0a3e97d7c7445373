#include "plugin/FrontendFactory.h"

#include <mutex>
#include "base/ProductInfo.h"
#include "base/checked/CheckedInput.h"
#include "base/compression/Dictionaries.h"
#include "base/system/DiskQuestion.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/presets/FactoryPresets.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "core/presets/UserPresetHandler.h"
#include "modules/Modules.h"
#include "plugin/FrontendProcessor.h"
#include "nodes/Nodes.h"
#include "ui/wrappers/Wrappers.h"
#include "sampler/Sampler.h"
#include "scripting/Scripting.h"
#include "scripting/processors/JavascriptProcessor.h"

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

/** Would the preset change anything of the present state? What it lacks returns to the start, which that is. */
static bool hasSameValues (const juce::ValueTree& preset, const juce::ValueTree& present)
{
    static const juce::Identifier Content ("Content"), OwnerOfValues ("Processor"), id ("id"), value ("value");

    const auto isSameControl = [] (const juce::ValueTree& control, const juce::ValueTree& other)
    {
        const auto a = control[value].toString(), b = other[value].toString();
        return ! other.isValid() || a == b || (a.containsOnly ("0123456789.-e") && std::abs (a.getDoubleValue() - b.getDoubleValue()) < 0.0001);
    };

    const auto isSamePart = [&] (const juce::ValueTree& part)
    {
        if (! part.hasType (Content))
            return part.toXmlString() == present.getChildWithName (part.getType()).toXmlString();

        const auto others = present.getChildWithProperty (OwnerOfValues, part[OwnerOfValues]);
        return std::all_of (part.begin(), part.end(), [&] (const auto& control) { return isSameControl (control, others.getChildWithProperty (id, control[id])); });
    };

    return std::all_of (preset.begin(), preset.end(), isSamePart);
}

/** Installs the presets on the first start only: what the user has made of them since stays. A folder that doesn't answer is there. */
static juce::Result installFactoryPresets (const EmbeddedFile& userPresets)
{
    const auto folder = FrontendHandler::getUserPresetDirectory();
    return askDisk ([folder] { return folder.isDirectory(); }).value_or (true) ? juce::Result::ok() : extractFactoryPresets (expandTree<UserPresetDictionaryProvider> (userPresets), folder);
}

/** Shows the name of the preset that the instrument starts with, unless the user has made another sound of it. */
static void nameStartPreset (FrontendProcessor& processor)
{
    auto& presets = processor.getUserPresetHandler();
    const auto& name = ProductInfo::get().startPreset;
    const auto file = presets.getPaths().getUserPresetFolder().getChildFile (name + PresetBrowserFileHelpers::extension);

    if (name.isEmpty())
        return;

    auto xml = checked::parseXml (askDisk ([file] { return checked::readText (file); }).value_or (juce::String()));

    if (xml != nullptr && hasSameValues (juce::ValueTree::fromXml (*xml), presets.createUserPresetTree()))
        presets.setCurrentPreset (file, std::move (xml));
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
    const InstanceLock lock;
    const FrontendHandler::ScopedSampleLocation sampleLocation;
    auto processor = beginFrontendProcessor (resources);
    JavascriptProcessor::compileAllScripts (*processor);
    finishFrontendProcessor (*processor);
    return processor;
}

std::unique_ptr<FrontendProcessor> beginFrontendProcessor (const InstrumentResources& resources)
{
    const FrontendHandler::ScopedSampleLocation sampleLocation;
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

    return processor;
}

void finishFrontendProcessor (FrontendProcessor& processor)
{
    processor.scriptsHaveRun();
    processor.loadGlobalSettings (&processor);
    updateVoiceLimits (&processor);
    startPlaying (processor);
    nameStartPreset (processor);
}

} // namespace orva
