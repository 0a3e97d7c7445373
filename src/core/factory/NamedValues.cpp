#include "core/factory/NamedValues.h"

#include "core/controller/TempoSyncTable.h"
#include "dsp/filters/FilterModes.h"
#include "dsp/filters/StaticBiquadSubType.h"

namespace orva
{

template <typename Entries, typename GetName>
static std::vector<std::pair<int, juce::String>> number (const Entries& entries, GetName getName)
{
    std::vector<std::pair<int, juce::String>> values;

    for (const auto& entry : entries)
        values.emplace_back (static_cast<int> (values.size()), getName (entry));

    return values;
}

std::span<const NamedValues> NamedValues::getAll()
{
    static const auto getName = [] (const auto& entry) { return entry.name; };

    static const std::vector<NamedValues> all
    {
        { { "PolyphonicFilter" }, { "Mode" }, number (filterModeNames, [] (auto* name) { return name; }), {} },
        { { "CurveEq" }, { "Type", "Band4", "Band9" }, number (StaticBiquadSubType::modes, getName), {} },
        { { "WaveSynth" }, { "WaveForm1", "WaveForm2" }, { { 1, "sine" }, { 2, "triangle" }, { 3, "saw" }, { 4, "pulse" }, { 5, "noise" }, { 6, "triangular pulse" },
                                                          { 7, "stepped square" }, { 8, "trapezoid" }, { 9, "variable trapezoid" } }, {} },
        { { "LFO" }, { "WaveformType", "WaveFormType" }, { { 1, "sine" }, { 2, "triangle" }, { 3, "saw" }, { 4, "square" }, { 5, "random" }, { 6, "a curve" }, { 7, "steps" } }, {} },
        { { "ShapeFX" }, { "Mode" }, { { 1, "Linear" }, { 2, "Atan" }, { 3, "Tanh" }, { 4, "Sin" }, { 5, "Asinh" }, { 6, "Saturate" }, { 7, "Square" }, { 8, "SquareRoot" }, { 32, "a curve" } }, {} },
        { { "PolyshapeFX" }, { "Mode" }, { { 1, "Linear" }, { 2, "Atan" }, { 4, "Sin" }, { 5, "Asinh" }, { 9, "TanCos" }, { 10, "Chebichev1" }, { 11, "Chebichev2" }, { 12, "Chebichev3" },
                                           { 32, "a curve" }, { 33, "a curve with two sides" } }, {} },
        { { "StreamingSampler" }, { "SamplerRepeatMode" }, { { 0, "a repeated note stops the last one" }, { 1, "ends it as if the key came up" }, { 2, "lets it sound" }, { 3, "lets only the last two sound" } }, {} },
        { { "AudioLooper", "AudioFileEnvelope" }, { "SyncMode" }, { { 1, "as recorded" }, { 2, "1 beat" }, { 3, "2 beats" }, { 4, "1 bar" }, { 5, "2 bars" }, { 6, "4 bars" } }, {} },
        { { "AudioFileEnvelope" }, { "Mode" }, { { 1, "the sound itself" }, { 2, "its peaks" }, { 3, "its volume" } }, {} },
        { { "KeyNumber" }, { "Mode", "KeyMode" }, { { 0, "a value for each key" }, { 1, "a curve" } }, {} },
        { { "MPEModulator" }, { "GestureCC" }, { { 1, "press" }, { 2, "slide" }, { 3, "glide" }, { 4, "stroke" }, { 5, "lift" } }, {} },
        { { "Arpeggiator" }, { "Direction", "SequenceComboBox" }, { { 1, "up" }, { 2, "down" }, { 3, "up and down" }, { 4, "down and up" }, { 5, "random" }, { 6, "chords" } }, {} },
        { { "LFO", "Delay" }, { "Frequency", "DelayTimeLeft", "DelayTimeRight" }, number (TempoSyncTable::entries, getName), "TempoSync" }
    };

    return all;
}

const NamedValues* NamedValues::find (const juce::String& module, const juce::String& attribute)
{
    // Presets number all parameters of an equaliser's bands
    constexpr int parametersOfBand = 5, type = 4;
    const auto isTypeOfBand = module == "CurveEq" && attribute.startsWith ("Band") && attribute.getTrailingIntValue() % parametersOfBand == type;

    for (const auto& candidate : getAll())
        if (candidate.modules.contains (module) && candidate.attributes.contains (isTypeOfBand ? "Type" : attribute))
            return &candidate;

    return nullptr;
}

bool NamedValues::contains (int value) const
{
    return std::any_of (values.begin(), values.end(), [=] (const auto& known) { return known.first == value; });
}

juce::String NamedValues::describe() const
{
    juce::StringArray texts;

    for (const auto& [value, name] : values)
        texts.add (juce::String (value) + " = " + name);

    return texts.joinIntoString (", ");
}

} // namespace orva
