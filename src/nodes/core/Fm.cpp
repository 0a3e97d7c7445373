#include "nodes/core/Fm.h"
#include "nodes/algorithm/NoteFrequency.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

void fm::createParameters (ParameterList& list)
{
    list.add ({ "Frequency", rangeWithCentre (20.0, 20000.0, 0.1, 1000.0), 20.0, [this] (double v) { setFrequency (v); } });
    list.add ({ "Modulator", { 0.0, 1.0 }, 0.0, [this] (double v) { setModulatorGain (v); } });
    list.add ({ "FreqMultiplier", { 1.0, 12.0, 1.0 }, 1.0, [this] (double v) { setFreqMultiplier (v); } });
}

void fm::setFrequency (double hertz)
{
    for (auto& voice : voices.getChanged())
    {
        voice.frequency = hertz;

        if (sampleRate > 0.0)
            voice.setFrequency (hertz, sampleRate);
    }
}

void fm::setModulatorGain (double value)
{
    for (auto& voice : voices.getChanged())
        voice.modulatorGain = value * SineTable::size * 0.05;
}

void fm::setFreqMultiplier (double ratio)
{
    for (auto& voice : voices.getChanged())
        voice.setMultiplier (ratio);
}

void fm::prepare (const PrepareSpecs& specs)
{
    voices.prepare (specs);

    sampleRate = specs.sampleRate;
    hostFactor = specs.hostFactor;

    for (auto& voice : voices.getAll())
        voice.setFrequency (voice.frequency, sampleRate);
}

void fm::reset() noexcept
{
    for (auto& voice : voices.getChanged())
        voice.restart();
}

void fm::handleOrvaEvent (const OrvaEvent& event)
{
    if (event.isNoteOn())
        setFrequency (getNoteFrequency (event));
}

void fm::render (std::span<float> samples) noexcept
{
    auto voice = voices.get();
    const auto depth = voice.modulatorGain / hostFactor;

    voice.render (samples, [&] (float& sample, float level)
    {
        const auto offset = sample * depth;
        sample = level * table->get (voice.advance());
        voice.movePhase (offset);
    });

    voices.get() = voice;
}

NodeForms getFm()    { return makeForms<fm>(); }

} // namespace scriptnode::core
