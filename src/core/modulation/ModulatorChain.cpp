#include "core/modulation/ModulatorChain.h"
#include "core/controller/MainController.h"
#include "core/data/LookupTableProcessor.h"
#include "core/effects/EffectProcessor.h"
#include "core/factory/Constrainers.h"
#include "core/factory/ModuleFactories.h"
#include "core/factory/ValueText.h"
#include "core/synth/ModulatorSynth.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

class ModulatorChain::ModulatorChainHandler : public Chain::Handler,
                                              public Processor::BypassListener
{
public:
    explicit ModulatorChainHandler (ModulatorChain& c) : Handler (c), modulatorChain (c) {}

    void bypassStateChanged (Processor* processor, bool) override
    {
        modulatorChain.activeListsAreOld = true;

        if (! chain.isInAudioTree())
            modulatorChain.beginBlock();

        notify (listeners, Listener::BypassChanged, processor);
        notify (postChangeListeners, Listener::BypassChanged, processor);
    }

protected:
    void prepareChild (Processor& child) override
    {
        auto& modulator = static_cast<Modulator&> (child);
        modulator.setColour (chain.getColour());

        for (int i = 0; i < modulator.getNumInternalChains(); ++i)
            static_cast<Modulator*> (modulator.getChildProcessor (i))->setColour (chain.getColour());

        if (auto* envelope = dynamic_cast<EnvelopeModulator*> (&child))
            if (const auto* effect = dynamic_cast<EffectProcessor*> (chain.getParentProcessor()))
                envelope->setWorksOnSum (effect->getNumVoices() == 1);

        passConstrainerOn (modulator, modulatorChain.getFactoryType()->getConstrainer());
        modulator.addBypassListener (this);
    }

    void insertChild (std::unique_ptr<Processor> child, Processor* sibling) override
    {
        auto& list = modulatorChain.modulators;
        list.emplace (findIn (list, sibling), static_cast<Modulator*> (child.release()));
        modulatorChain.refreshActiveModulators();
    }

    std::unique_ptr<Processor> takeChild (Processor& child) override
    {
        auto taken = takeFrom (modulatorChain.modulators, child);

        if (taken != nullptr)
        {
            taken->removeBypassListener (this);
            modulatorChain.refreshActiveModulators();
        }

        return taken;
    }

    void childAdded (Processor& child) override
    {
        if (auto* script = dynamic_cast<ScriptModule*> (&child))
            script->compileAddedScript();

        if (auto* tables = dynamic_cast<LookupTableProcessor*> (&child))
            tables->addValueTextConverter (createTableConverter (static_cast<Modulator&> (child)), &child);

        chain.sendChangeMessage();
    }

private:
    /** Writes a table value as what the modulator makes of it in this chain. */
    std::function<juce::String (float)> createTableConverter (Modulator& child) const
    {
        return [modulator = WeakReference<Modulator> (&child), converter = modulatorChain.valueToTextConverter] (float tableValue)
        {
            if (auto* modulation = dynamic_cast<Modulation*> (modulator.get()))
                return converter (modulation->getContribution (tableValue));

            return valueToPercentText (tableValue);
        };
    }

    ModulatorChain& modulatorChain;
};

//==============================================================================
ModulatorChain::ModulatorChain (MainController* controller, const juce::String& id, int voices, Mode m, Processor* owner)
    : Modulation (m),
      EnvelopeModulator (controller, id, voices, m),
      Chain (std::make_unique<ModulatorChainHandler> (*this), std::make_unique<ModulatorChainFactoryType> (voices, m, owner)),
      valueToTextConverter (valueToPercentText),
      parent (owner)
{
    setEditorState (Visible, false);
    addBypassListener (static_cast<ModulatorChainHandler*> (getHandler()));
}

ModulatorChain::~ModulatorChain()
{
    getHandler()->clearAsync (this);
}

juce::Colour ModulatorChain::getColour() const
{
    const auto colour = Modulator::getColour();

    if (colour != juce::Colour())
        return colour;

    return getMode() == GainMode ? juce::Colour (190, 149, 44) : juce::Colour (117, 89, 164);
}

Processor* ModulatorChain::getChildProcessor (int index) const
{
    return juce::isPositiveAndBelow (index, getNumChildProcessors()) ? modulators[static_cast<size_t> (index)].get() : nullptr;
}

juce::ValueTree ModulatorChain::exportAsValueTree() const
{
    auto tree = Modulator::exportAsValueTree();
    saveIntensity (*this, tree);
    return tree;
}

void ModulatorChain::restoreFromValueTree (const juce::ValueTree& tree)
{
    Modulator::restoreFromValueTree (tree);
    setIntensity (readIntensity (tree));
}

//==============================================================================
void ModulatorChain::beginBlock() noexcept
{
    if (activeListsAreOld.load (std::memory_order_acquire))
        refreshActiveModulators();

    for (auto* m : active.all)
        m->modChains.beginBlock();
}

void ModulatorChain::followEnvelopeIntensities() noexcept
{
    for (auto* m : active.polyEnvelopes)
        if (m->takeIntensity())
            ++envelopeVersion;
}

/** Ends the voices of the synthesiser that has the chain, and of a group that plays for it. */
static void endVoices (Processor& chain)
{
    for (auto* module = chain.getParentProcessor(); module != nullptr; module = module->getParentProcessor())
        if (auto* synth = dynamic_cast<ModulatorSynth*> (module))
            synth->allNotesOff (0, true);
}

void ModulatorChain::refreshActiveModulators() noexcept
{
    const auto polyBefore = active.polyEnvelopes, monoBefore = active.monoEnvelopes;
    const auto isSwitched = std::exchange (wasBypassed, isBypassed()) != isBypassed();
    activeListsAreOld = false;
    active = off = {};

    for (const auto& m : modulators)
    {
        auto* timeVariant = dynamic_cast<TimeVariantModulator*> (m.get());
        const auto fadesOut = m->isOff() && timeVariant != nullptr && isInAudioTree() && ! timeVariant->isFadedOut();

        if (fadesOut)
            activeListsAreOld = true;       // until then
        else if (m->isOff() && timeVariant != nullptr)
            timeVariant->skipFade();

        auto& lists = m->isOff() && ! fadesOut ? off : active;
        lists.all.insert (m.get());

        if (timeVariant != nullptr)
            lists.timeVariant.insert (timeVariant);
        else if (auto* voiceStart = dynamic_cast<VoiceStartModulator*> (m.get()))
            lists.voiceStart.insert (voiceStart);
        else if (auto* envelope = dynamic_cast<EnvelopeModulator*> (m.get()))
            (envelope->isMonophonic() ? lists.monoEnvelopes : lists.polyEnvelopes).insert (envelope);
    }

    // What has begun without them ends now, and not with a click.
    for (auto* m : active.monoEnvelopes)
        if (! monoBefore.contains (m))
            m->fadeIn();

    getMainController()->wakeVoices();

    const auto isSame = [] (const auto& a, const auto& b) { return std::equal (a.begin(), a.end(), b.begin(), b.end()); };

    if (! isSame (polyBefore, active.polyEnvelopes))
        ++envelopeVersion;

    // Voices that started without an envelope, or with it, can't go on. With the whole chain, they glide.
    if (isInAudioTree() && ! isSwitched && ! (isSame (polyBefore, active.polyEnvelopes) && isSame (monoBefore, active.monoEnvelopes)))
        endVoices (*this);
}

//==============================================================================
/** Adds up what the modulators of a chain say: a product for gains, else a sum that becomes a ratio for pitches. */
class ModulatorChain::Combination
{
public:
    explicit Combination (Mode m) noexcept : mode (m), value (m == GainMode ? 1.0f : 0.0f) {}

    void add (float contribution) noexcept    { value = mode == GainMode ? value * contribution : value + contribution; }
    float getResult() const noexcept          { return mode == PitchMode ? std::exp2 (value) : value; }

private:
    const Mode mode;
    float value;
};

float ModulatorChain::getConstantVoiceValue (int voiceIndex) const noexcept
{
    Combination values (getMode());

    if (hasVoiceStart())
        for (auto* m : active.voiceStart)
            values.add (m->getContribution (m->getVoiceStartValue (voiceIndex)));

    return values.getResult();
}

float ModulatorChain::startVoice (int voiceIndex)
{
    // A script may have set the intensity for this very note.
    followEnvelopeIntensities();

    if (activeVoices.none())
        for (auto* m : active.monoEnvelopes)
            m->skipFade();

    activeVoices.set (static_cast<size_t> (voiceIndex));
    lastStartedVoice = voiceIndex;

    for (auto* m : active.voiceStart)
        m->startVoice (voiceIndex);

    for (auto* m : off.voiceStart)
        m->skipVoice (voiceIndex);

    const auto startEnvelopes = [&] (const auto& envelopes)
    {
        Combination values (getMode());

        for (auto* m : envelopes)
        {
            values.add (m->getContribution (m->startVoice (voiceIndex)));
            m->lastStartedVoice = voiceIndex;
        }

        return values.getResult();
    };

    const auto constantValue = getConstantVoiceValue (voiceIndex);
    const auto envelopeValue = startEnvelopes (active.polyEnvelopes);
    monophonicStartValue = startEnvelopes (active.monoEnvelopes);
    startEnvelopes (off.polyEnvelopes);
    startEnvelopes (off.monoEnvelopes);
    displayLevels[1] = constantValue;

    return getMode() == PanMode ? constantValue + envelopeValue : constantValue * envelopeValue;
}

/** Also for those that are off: they may be switched on before the voice ends. */
template <typename Function>
void ModulatorChain::forEachEnvelope (Function&& function)
{
    for (const auto* envelopes : { &active.polyEnvelopes, &active.monoEnvelopes, &off.polyEnvelopes, &off.monoEnvelopes })
        for (auto* m : *envelopes)
            function (*m);
}

void ModulatorChain::stopVoice (int voiceIndex)
{
    if (juce::isPositiveAndBelow (voiceIndex, static_cast<int> (activeVoices.size())))
        activeVoices.reset (static_cast<size_t> (voiceIndex));

    // Voice-start modulators keep their value, which also holds for the release.
    forEachEnvelope ([=] (auto& m) { m.stopVoice (voiceIndex); });
}

bool ModulatorChain::isPlaying (int voiceIndex) const
{
    if (! hasPolyEnvelopes())
        return juce::isPositiveAndBelow (voiceIndex, static_cast<int> (activeVoices.size())) && activeVoices[static_cast<size_t> (voiceIndex)];

    return std::all_of (active.polyEnvelopes.begin(), active.polyEnvelopes.end(), [=] (auto* m) { return m->isPlaying (voiceIndex); });
}

void ModulatorChain::reset (int voiceIndex)
{
    forEachEnvelope ([=] (auto& m)
    {
        m.reset (voiceIndex);

        if (! m.isMonophonic() && voiceIndex == m.lastStartedVoice)
            m.displayLevels[1] = 0.0f;
    });
}

void ModulatorChain::handleOrvaEvent (const OrvaEvent& event)
{
    EnvelopeModulator::handleOrvaEvent (event);

    for (const auto& m : modulators)
        m->handleOrvaEvent (event);
}

void ModulatorChain::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    EnvelopeModulator::prepareToPlay (newSampleRate, samplesPerBlock);

    for (const auto& m : modulators)
        m->prepareToPlay (newSampleRate, samplesPerBlock);
}

} // namespace orva
