#include "sampler/ModulatorSampler.h"

#include "core/controller/MainController.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "core/factory/ValueText.h"
#include "sampler/AsyncPurger.h"
#include "sampler/GroupedRoundRobinCollector.h"
#include "sampler/ModulatorSamplerVoice.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

namespace
{
    struct Parameter
    {
        const char* id;
        const char* name;
        const char* helpText;
    };

    constexpr std::array parameters {
        Parameter { "PreloadSize", "Preload Size", "The preload size in samples for all samples that are loaded into the sampler. If the preload size is `-1`, then the whole sample will be loaded into memory." },
        Parameter { "BufferSize", "Buffer Size", "The buffer size of the streaming buffers (2 per voice) in samples.  The sampler uses two buffers which are swapped (one is used for reading from disk and one is used to supply the sampler with the audio data)" },
        Parameter { "VoiceAmount", "Soft Limit", "The amount of voices that the sampler can play. " },
        Parameter { "RRGroupAmount", "RR Groups", "The number of groups that are cycled in a round robin manier. This is effectively just another dimension for mapping samples and can be used for many different purposes (handling round robins is just the default)." },
        Parameter { "SamplerRepeatMode", "Retrigger", "Determines how the sampler treats repeated notes.  " },
        Parameter { "PitchTracking", "PitchTracking", "Enables pitch ratio modification for different notes than the root note. Disable this for drum samples." },
        Parameter { "OneShot", "OneShot", "Plays the whole sample (ignores the note off) if set to enabled." },
        Parameter { "CrossfadeGroups", "Group XF", "If enabled, the groups are played simultanously and can be crossfaded with the Group-Fade Modulation Chain." },
        Parameter { "Purged", "Purged", "If this is true, all samples of this sampler won't be loaded into memory. Turning this on will load them." },
        Parameter { "Reversed", "Reversed", "If this is true, the samples will be fully loaded into preload buffer and reversed" },
        Parameter { "UseStaticMatrix", "UseStaticMatrix", "If this is true, then the routing matrix will not be resized when you load a sample map with another mic position amount." }
    };

    constexpr std::array editorStates { "SampleStartChainShown", "SettingsShown", "WaveformShown", "MapPanelShown", "TableShown",
                                        "MidiSelectActive", "CrossfadeTableShown", "BigSampleMap", "ChannelShown" };
}

ModulatorSampler::Documentation::Documentation()
{
    title = "Sampler";

    for (const auto* line : { "A Sampler is a synthesiser which allows playback of samples.",
                              "Features:",
                              "- Disk Streaming with fast MemoryMappedFile reading",
                              "- Looping with crossfades & sample start modulation",
                              "- Round - Robin groups",
                              "- Application - wide sample pool with reference counting to ensure minimal memory usage.",
                              "- Different playback modes(pitch tracking / one shot, etc.)" })
        description << line << "\n";

    for (int i = PreloadSize; const auto& p : orva::parameters)
        parameters.push_back ({ i++, p.id, p.name, p.helpText });

    chains.push_back ({ SampleStartModulation, "SampleStartModulation", "Sample Start", "Allows modification of the sample start if the sound allows this. The modulation range is depending on the *SampleStartMod* value of each sample." });
    chains.push_back ({ CrossFadeModulation, "CrossFadeModulation", "Group Fade", "Fades between the RR groups. This can be used for crossfading dynamics samples." });
}

std::unique_ptr<ProcessorDocumentation> ModulatorSampler::createDocumentation() const
{
    return std::make_unique<Documentation>();
}

//==============================================================================
// Its modulators have room for as many voices as the attribute can ask for.
ModulatorSampler::ModulatorSampler (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, maxVoices),
      LookupTableProcessor (controller),
      sampleMap (std::make_unique<SampleMap> (*this)),
      purger (std::make_unique<AsyncPurger> (*this))
{
    juce::WeakReference<ModulatorSampler> createMaster (this);

    modChains.addChain (*this, "Sample Start", Modulation::GainMode, ModulationChainBufferArray::ChainType::VoiceStartOnly);
    modChains.addChain (*this, "Group Fade");
    finaliseModulationChains();
    modChains[GroupFadeRecord].expandVoiceValues = true;

    for (auto [index, colour] : { std::pair (SampleStartModulation, 0xff5e8127), std::pair (CrossFadeModulation, 0xff884b29) })
    {
        auto* chain = dynamic_cast<ModulatorChain*> (getChildProcessor (index));
        chain->setParentProcessor (this);
        chain->setColour (juce::Colour ((juce::uint32) colour));
    }

    for (const auto& p : parameters)
        parameterNames.add (p.id);

    const auto firstEditorState = editorStateIds.size();

    for (auto* state : editorStates)
        editorStateIds.add (state);

    setEditorState (firstEditorState + 3, true);    // the map panel, in its large form
    setEditorState (firstEditorState + 7, true);

    for (auto& table : crossfadeTables)
    {
        table = std::make_unique<SampleLookupTable>();
        table->fillLookUpTable();
    }

    addValueTextConverter (gainValueToDecibelText, this);

    gain = 1.0f;
    voiceAmount = juce::jlimit (1, maxVoices, numVoices);
    setInternalAttribute (VoiceLimit, (float) voiceAmount);
    buildVoices();
    insertDefaultEnvelope();
}

ModulatorSampler::~ModulatorSampler()
{
    setSoundCollector (nullptr);
    deleteAllSounds();
    takeVoices();
}

Processor* ModulatorSampler::getChildProcessor (int index)
{
    return const_cast<Processor*> (std::as_const (*this).getChildProcessor (index));
}

const Processor* ModulatorSampler::getChildProcessor (int index) const
{
    switch (index)
    {
        case SampleStartModulation:  return modChains.getChain (SampleStartRecord);
        case CrossFadeModulation:    return modChains.getChain (GroupFadeRecord);
        default:                     return ModulatorSynth::getChildProcessor (index);
    }
}

Table* ModulatorSampler::getTable (int index) const
{
    return juce::isPositiveAndBelow (index, numCrossfadeTables) ? crossfadeTables[(size_t) index].get() : nullptr;
}

//==============================================================================
float ModulatorSampler::getAttribute (int index) const
{
    const auto fromBool = [] (bool value) { return value ? 1.0f : 0.0f; };

    switch (index)
    {
        case PreloadSize:        return (float) preloadSize;
        case BufferSize:         return (float) bufferSize;
        case VoiceAmount:        return (float) voiceAmount;
        case RRGroupAmount:      return (float) rrGroupAmount;
        case SamplerRepeatMode:  return (float) repeatMode.get();
        case PitchTracking:      return fromBool (pitchTracking);
        case OneShot:            return fromBool (oneShot);
        case CrossfadeGroups:    return fromBool (crossfadeGroups);
        case Purged:             return fromBool (purged);
        case Reversed:           return fromBool (reversed);
        case UseStaticMatrix:    return fromBool (useStaticMatrix);
        default:                 return index < numSynthAttributes ? ModulatorSynth::getAttribute (index) : -1.0f;
    }
}

void ModulatorSampler::setInternalAttribute (int index, float value)
{
    if (! std::isfinite (value))
        return;

    const auto number = (int) juce::jlimit (-1.0e9f, 1.0e9f, value);
    const auto isOn = value > 0.5f;

    switch (index)
    {
        case PreloadSize:        setPreloadSize (number); break;
        case BufferSize:         setBufferSize (number); break;
        case VoiceAmount:        setVoiceAmount (number); break;
        case RRGroupAmount:      setRRGroupAmount (number); break;
        case SamplerRepeatMode:  repeatMode = (RepeatMode) juce::jlimit (0, 3, number); break;
        case PitchTracking:      pitchTracking = isOn; break;
        case OneShot:            oneShot = isOn; break;
        case CrossfadeGroups:    crossfadeGroups = isOn; break;
        case Purged:             setPurged (isOn); break;
        case Reversed:           setReversed (isOn); break;
        case UseStaticMatrix:    useStaticMatrix = isOn; break;
        default:                 ModulatorSynth::setInternalAttribute (index, value); break;
    }
}

//==============================================================================
void ModulatorSampler::suspendStateChanged (bool shouldBeSuspended)
{
    sampleMap->getNotifier().suspendUpdates (shouldBeSuspended);
}

void ModulatorSampler::nonRealtimeModeChanged (bool isNonRealtime)
{
    for (int i = 0; i < voices.size(); ++i)
        getSamplerVoice (i)->setNonRealtime (isNonRealtime);
}

} // namespace orva
