#pragma once

#include "core/modulation/ModulatorChain.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/Modules.h"
#include "modules/synths/SineSynth.h"
#include "tests/support/HeadlessInstance.h"

namespace orva::test
{

struct InstanceWithModules : public HeadlessInstance
{
    InstanceWithModules()    { registerModules(); }
};

/** One sine synthesiser that is rendered by hand, block by block, without a controller's block step. */
class SineTest
{
public:
    static constexpr int blockSize = 64;

    explicit SineTest (int numVoices = 16)
    {
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", numVoices));
        auto added = std::make_unique<SineSynth> (&instance, "Sine", numVoices);
        synth = added.get();
        root.getHandler()->add (std::move (added), nullptr);
        root.prepareToPlay (48000.0, blockSize);
        setEnvelope ("Attack", 0.0f);
        setEnvelope ("Release", 0.0f);
    }

    void setEnvelope (const juce::String& parameter, float value)
    {
        auto* envelope = synth->getGainChain()->getChildProcessor (0);

        for (int i = 0; i < envelope->getNumParameters(); ++i)
            if (envelope->getIdentifierForParameterIndex (i).toString() == parameter)
                envelope->setAttribute (i, value, juce::dontSendNotification);
    }

    static OrvaEvent noteOn (int note, int id, int channel = 1)     { return withId (OrvaEvent (OrvaEvent::Type::NoteOn, note, 127, channel), id); }
    static OrvaEvent noteOff (int note, int id, int channel = 1)    { return withId (OrvaEvent (OrvaEvent::Type::NoteOff, note, 0, channel), id); }

    static OrvaEvent withId (OrvaEvent event, int id)
    {
        event.setEventId (static_cast<juce::uint16> (id));
        return event;
    }

    /** Renders one block that starts with these events, and returns its peak. */
    float render (std::initializer_list<OrvaEvent> events = {})
    {
        OrvaEventBuffer buffer;

        for (const auto& event : events)
            buffer.addEvent (event);

        output.clear();
        synth->renderBlock (output, buffer);
        return output.getMagnitude (0, blockSize);
    }

    void renderSeconds (double seconds)
    {
        for (int i = 0; i < static_cast<int> (seconds * 48000.0 / blockSize); ++i)
            render();
    }

    /** The sounding notes in ascending order, those that fade out in brackets. */
    juce::String getNotes() const
    {
        std::vector<std::pair<int, bool>> notes;

        for (auto* voice : synth->getActiveVoices())
            if (voice->isSounding())
                notes.emplace_back (voice->getCurrentlyPlayingNote(), voice->isBeingKilled());

        std::sort (notes.begin(), notes.end());
        juce::StringArray texts;

        for (const auto& [note, isEnding] : notes)
            texts.add (isEnding ? "(" + juce::String (note) + ")" : juce::String (note));

        return texts.joinIntoString (" ");
    }

    InstanceWithModules instance;
    SineSynth* synth;
    juce::AudioBuffer<float> output { 2, blockSize };
};

} // namespace orva::test
