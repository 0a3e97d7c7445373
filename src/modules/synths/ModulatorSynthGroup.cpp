#include "modules/synths/ModulatorSynthGroup.h"
#include "core/controller/SamplerModule.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/factory/Constrainers.h"
#include "core/factory/ModuleFactories.h"
#include "core/threads/LockHelpers.h"
#include "modules/synths/ModulatorSynthGroupVoice.h"

namespace orva
{

namespace
{
    class ModulatorSynthGroupSound : public ModulatorSynthSound
    {
    };
}

const Attribute ModulatorSynthGroup::attributes[]
{
    Attribute { EnableFM, "EnableFM", 0.0f, attribute::onAboveHalf<&ModulatorSynthGroup::fmEnabled> }
        .described ("Enable FM", "Enables FM synthesis for this group."),

    Attribute { CarrierIndex, "CarrierIndex", -1.0f, attribute::number<&ModulatorSynthGroup::carrierIndex> }
        .described ("Carrier Index", "the index for the FM carrier."),

    Attribute { ModulatorIndex, "ModulatorIndex", -1.0f, attribute::number<&ModulatorSynthGroup::modulatorIndex> }
        .described ("Modulator Index", "the index for the FM Modulator"),

    Attribute { UnisonoVoiceAmount, "UnisonoVoiceAmount", 1.0f, attribute::limited<&ModulatorSynthGroup::numUnisonVoices, 1, maxVoices> }
        .described ("Unisono Voices", "the number of unisono voices"),

    Attribute { UnisonoDetune, "UnisonoDetune", 0.0f, attribute::number<&ModulatorSynthGroup::unisonDetune> }
        .described ("Unisono Detune", "The detune amount for the unisono voices"),

    Attribute { UnisonoSpread, "UnisonoSpread", 1.0f, attribute::number<&ModulatorSynthGroup::unisonSpread> }
        .described ("Unisono Spread", "the spread amount for the unisono voices"),

    Attribute { ForceMono, "ForceMono", 0.0f, attribute::onAboveHalf<&ModulatorSynthGroup::forceMono> }
        .described ("Force Mono", "if enabled, the voices will be rendered as mono voice").keptIfMissing(),

    Attribute { KillSecondVoices, "KillSecondVoices", 0.0f, attribute::onAboveHalf<&ModulatorSynthGroup::killSecondVoices> }
        .described ("Kill second voices", "kills the second voices")
};

class ModulatorSynthGroup::ModulatorSynthGroupHandler : public Chain::Handler
{
public:
    explicit ModulatorSynthGroupHandler (ModulatorSynthGroup& g) : Handler (g), group (g) {}

private:
    /** The group renders the child's voices, so that effects of its own would never run. */
    void prepareChild (Processor& child) override
    {
        auto& synth = dynamic_cast<ModulatorSynth&> (child);

        if (synth.getEffectChain().getNumChildProcessors() > 0)
        {
            synth.getEffectChain().getHandler()->clear();
            synth.setEditorState (EffectChainShown, false);
        }

        synth.setGroup (&group);

        if (auto* sampler = dynamic_cast<SamplerModule*> (&child))
            sampler->setVoiceAmount (group.voices.size());

        synth.setChainDisabled (MidiProcessorIndex, true);
        synth.setChainDisabled (EffectChain, true);
        synth.getGainRecord().includeMonoValues = true;
    }

    std::optional<Question> findQuestion (const Processor& child) const override
    {
        const auto& synth = dynamic_cast<const ModulatorSynth&> (child);

        if (synth.getEffectChain().getNumChildProcessors() > 0)
            return Question { "Effects detected", "Synths that are added to a SynthGroup are not allowed to have effects.\n Press OK to create the synth with all effects removed" };

        if (dynamic_cast<const SamplerModule*> (&child) != nullptr && synth.Synthesiser::getNumVoices() != group.voices.size())
            return Question { "Different Voice Amount detected", "StreamingSamplers that are added to a SynthGroup must have the same voice number as the SynthGroup\n Press OK to resize the voice amount." };

        return {};
    }

    /** New ones always come last. */
    void insertChild (std::unique_ptr<Processor> child, Processor*) override
    {
        group.children.emplace_back (dynamic_cast<ModulatorSynth*> (child.release()));
    }

    std::unique_ptr<Processor> takeChild (Processor& child) override
    {
        auto taken = takeFrom (group.children, child);

        if (taken != nullptr)
        {
            for (int i = 0; i < group.voices.size(); ++i)
                group.getGroupVoice (i).resetVoicesOf (*taken);

            taken->getActiveVoices().removeEnded();
            taken->setGroup (nullptr);
        }

        return taken;
    }

    ModulatorSynthGroup& group;
};

//==============================================================================
ModulatorSynthGroup::ModulatorSynthGroup (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, numVoices),
      Chain (std::make_unique<ModulatorSynthGroupHandler> (*this), std::make_unique<ModulatorSynthChainFactoryType> (numVoices, this)),
      groupSound (new ModulatorSynthGroupSound())
{
    modChains.addChain (*this, "Detune Mod");
    modChains.addChain (*this, "Spread Mod");
    finaliseModulationChains();
    getOwnRecord (DetuneModulation).getChain().setColour (juce::Colour (0xff880022));
    getOwnRecord (SpreadModulation).getChain().setColour (juce::Colour (0xff22aa88));

    getFactoryType()->setOwnedConstrainer (std::make_unique<SynthGroupConstrainer>());
    addAttributes (attributes);
    outputMix.setGain (1.0f);
    attributeChanged (UnisonoVoiceAmount);

    for (int i = 0; i < numVoices; ++i)
        addVoice (new ModulatorSynthGroupVoice (*this));

    addSound (groupSound.get());
    insertDefaultEnvelope();
}

ModulatorSynthGroup::~ModulatorSynthGroup()
{
    getHandler()->clearAsync (this);
}

ModulatorSynthGroup::Documentation::Documentation()
{
    title = "Syntesizer Group";
    addParameters (attributes);
    chains.push_back ({ DetuneModulation, "DetuneModulation", "Detune Mod", "Modulates the unisono detune amount." });
    chains.push_back ({ SpreadModulation, "SpreadModulation", "Spread mod", "Modulates the unisono stereo spread amount." });
}

std::unique_ptr<ProcessorDocumentation> ModulatorSynthGroup::createDocumentation() const
{
    return std::make_unique<Documentation>();
}

//==============================================================================
void ModulatorSynthGroup::attributeChanged (int index)
{
    if (index != UnisonoVoiceAmount)
        return;

    for (const auto chain : { DetuneModulation, SpreadModulation })
        getOwnRecord (chain).getChain().setBypassed (numUnisonVoices == 1, juce::dontSendNotification);

    setInternalAttribute (VoiceLimit, static_cast<float> (juce::jmax (2, maxVoices / numUnisonVoices)));
}

/** The number of unison voices has set a voice limit of its own. */
void ModulatorSynthGroup::restoreFromValueTree (const juce::ValueTree& tree)
{
    ModulatorSynth::restoreFromValueTree (tree);

    if (tree.hasProperty ("VoiceLimit"))
        loadAttribute (tree, "VoiceLimit", VoiceLimit);
}

Processor* ModulatorSynthGroup::getChildProcessor (int index) const
{
    return index < getNumInternalChains() ? ModulatorSynth::getChildProcessor (index) : getChild (index + 1 - getNumInternalChains());
}

void ModulatorSynthGroup::prepareToPlay (double sampleRate, int samplesPerBlock)
{
    ModulatorSynth::prepareToPlay (sampleRate, samplesPerBlock);

    for (const auto& child : children)
        child->prepareToPlay (sampleRate, samplesPerBlock);
}

//==============================================================================
ModulatorSynthGroupVoice& ModulatorSynthGroup::getGroupVoice (int index) const noexcept
{
    return static_cast<ModulatorSynthGroupVoice&> (*getSynthVoice (index));
}

int ModulatorSynthGroup::countActiveVoices() const
{
    int numVoices = 0;

    for (int i = 0; i < voices.size(); ++i)
        numVoices += getGroupVoice (i).countChildVoices();

    return numVoices;
}

void ModulatorSynthGroup::clearInternalBuffer()
{
    ModulatorSynth::clearInternalBuffer();

    for (const auto& child : children)
        child->beginBlock();
}

/** A unison takes its detune and its spread from the start of each range, so these are short while they are modulated. */
void ModulatorSynthGroup::renderSubBlock (int startSample, int numSamples)
{
    const auto isModulated = [this] (int chain) { return getOwnRecord (chain).getChain().hasActive(); };
    const auto longest = isModulated (DetuneModulation) || isModulated (SpreadModulation) ? 64 : numSamples;

    for (int i = 0; i < numSamples; i += longest)
        ModulatorSynth::renderSubBlock (startSample + i, juce::jmin (longest, numSamples - i));
}

void ModulatorSynthGroup::prepareSubBlock (int startSample, int numSamples)
{
    width.startRange ({ forceMono ? 0.0f : 1.0f }, activeVoices, startSample, numSamples, getSampleRate());
    ModulatorSynth::prepareSubBlock (startSample, numSamples);

    for (const auto& child : children)
    {
        child->getActiveVoices().removeEnded();
        child->prepareSubBlock (startSample, numSamples);
    }
}

void ModulatorSynthGroup::forwardEventToChains (const OrvaEvent& event)
{
    ModulatorSynth::forwardEventToChains (event);

    for (const auto& child : children)
        child->forwardEventToChains (event);
}

void ModulatorSynthGroup::resetVoicesNow()
{
    const LockHelpers::SafeLock lock (getMainController(), LockHelpers::Type::AudioLock, isInAudioTree());
    ModulatorSynth::resetVoicesNow();

    for (const auto& child : children)
        child->resetVoicesNow();
}

//==============================================================================
/** The group itself always plays one sound: the note in its children. */
int ModulatorSynthGroup::gatherSoundsForEvent (const OrvaEvent& event)
{
    for (const auto& child : children)
        child->gatherSoundsForEvent (event);

    soundsToBeStarted.clear();
    soundsToBeStarted.insert (groupSound.get());
    return 1;
}

/** Does for the children what the base does for the group: a note finds free voices in each of them while the previous one still fades. */
bool ModulatorSynthGroup::makeRoomForVoices (int numToStart)
{
    auto hasStolen = ModulatorSynth::makeRoomForVoices (numToStart);

    for (const auto& child : children)
    {
        const auto numNeeded = numUnisonVoices * child->getSoundsToBeStarted().size();
        const auto countFree = [&] { return child->Synthesiser::getNumVoices() - child->countActiveVoices(); };

        while (countFree() < numNeeded && activeVoices.steal (false) > 0)
            hasStolen = true;

        const auto isFading = std::any_of (activeVoices.begin(), activeVoices.end(), [] (auto* voice) { return voice->isBeingKilled(); });

        if (countFree() < 2 * numNeeded && ! isFading && activeVoices.size() > 1)
            hasStolen = activeVoices.steal (true) > 0 || hasStolen;
    }

    return hasStolen;
}

ModulatorSynthVoice* ModulatorSynthGroup::findChildVoice (const ModulatorSynth& child, const ModulatorSynthGroupVoice& voiceThatStarts)
{
    while (true)
    {
        if (auto* idle = child.findIdleVoice())
            return idle;

        ModulatorSynthVoice* oldest = nullptr;

        for (auto* voice : activeVoices)
            if (voice != &voiceThatStarts && voice->isSounding() && (oldest == nullptr || voice->getStartUptime() < oldest->getStartUptime()))
                oldest = voice;

        if (oldest == nullptr)
            return nullptr;

        oldest->resetVoice();
    }
}

void ModulatorSynthGroup::onRetriggeredNote (ModulatorSynthVoice& voice)
{
    if (killSecondVoices)
    {
        for (auto* other : activeVoices)
            if (other->getCurrentlyPlayingNote() == voice.getCurrentlyPlayingNote() && other->getStartUptime() < voice.getStartUptime())
                other->kill();
    }
    else if (auto* carrier = getChild (carrierIndex); dynamic_cast<SamplerModule*> (carrier) != nullptr)
    {
        carrier->onRetriggeredNote (voice);
    }
    else
    {
        ModulatorSynth::onRetriggeredNote (voice);
    }
}

} // namespace orva
