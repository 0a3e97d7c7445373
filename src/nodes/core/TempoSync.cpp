#include "nodes/core/TempoSync.h"
#include "core/controller/TempoSyncTable.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

void tempo_sync::createParameters (ParameterList& list)
{
    juce::StringArray names;

    for (const auto& entry : TempoSyncTable::entries)
        names.add (entry.name);

    list.add ({ "Tempo", names, 0.0, [this] (double v) { setTempo (v); } });
    list.add ({ "Multiplier", { 1.0, 16.0, 1.0 }, 1.0, [this] (double v) { setMultiplier (v); } });
}

void tempo_sync::initialise (NodeBase& node)
{
    if (auto* source = dynamic_cast<ModulationSourceNode*> (&node))
        source->setScalesValues (false);

    beatsPerMinute = &node.getLink().tempo;
    useFreqDomain.initialise (&node, this);
}

void tempo_sync::setTempo (double index)
{
    for (auto& voice : voices.getChanged())
        voice.tempoIndex = index > -1.0 && index < TempoSyncTable::size ? static_cast<int> (index) : TempoSyncTable::quarterNote;
}

void tempo_sync::setMultiplier (double value)
{
    for (auto& voice : voices.getChanged())
        voice.multiplier = juce::jlimit (1.0, 32.0, value);
}

double tempo_sync::getDuration() const noexcept
{
    const auto tempo = beatsPerMinute != nullptr ? beatsPerMinute->get() : 120.0;
    const auto& voice = voices.get();
    const auto secondsPerBeat = 60.0f / static_cast<float> (tempo > 0.0 ? tempo : 120.0);
    return secondsPerBeat * TempoSyncTable::getEntry (voice.tempoIndex).quarterNotes * 1000.0f * voice.multiplier;
}

bool tempo_sync::checkModulationValue (double& value) noexcept
{
    const auto duration = getDuration();
    value = useFreqDomain.get() ? 1000.0 / duration : duration;
    return std::exchange (voices.get().lastSent, value) != value;
}

NodeForms getTempoSync()    { return makeForms<tempo_sync>(); }

} // namespace scriptnode::core
