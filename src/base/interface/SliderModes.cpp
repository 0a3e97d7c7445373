#include "base/interface/SliderModes.h"

namespace orva
{

namespace
{
    struct ModeData
    {
        const char* name;
        double start, end, step, centre;
        const char* suffix;
    };

    constexpr double straight = -1.0e9;

    constexpr ModeData modes[]
    {
        { "Frequency",               20.0, 20000.0, 1.0,  1500.0,   " Hz" },
        { "Decibel",               -100.0,     0.0, 0.1,   -18.0,   " dB" },
        { "Time",                     0.0, 20000.0, 1.0,  1000.0,   " ms" },
        { "TempoSync",                0.0,    18.0, 1.0,  straight, "" },
        { "Linear",                   0.0,     1.0, 0.01, straight, "" },
        { "Discrete",                 0.0,     1.0, 1.0,  straight, "" },
        { "Pan",                   -100.0,   100.0, 1.0,  straight, "" },
        { "NormalizedPercentage",     0.0,     1.0, 0.01, straight, "%" }
    };

    static_assert (std::size (modes) == static_cast<size_t> (SliderMode::numModes));
}

const juce::StringArray& getSliderModeNames()
{
    static const auto names = []
    {
        juce::StringArray list;

        for (auto& mode : modes)
            list.add (mode.name);

        return list;
    }();

    return names;
}

juce::NormalisableRange<double> getSliderRange (SliderMode mode)
{
    if (mode >= SliderMode::numModes)
        return {};

    const auto& data = modes[static_cast<size_t> (mode)];
    juce::NormalisableRange<double> range (data.start, data.end, data.step);
    setSliderCentre (range, data.centre);
    return range;
}

juce::String getSliderSuffix (SliderMode mode, float panValue)
{
    if (mode == SliderMode::Pan)
        return panValue > 0.0f ? "R" : "L";

    return mode < SliderMode::numModes ? modes[static_cast<size_t> (mode)].suffix : "";
}

void setSliderCentre (juce::NormalisableRange<double>& range, double centre)
{
    if (range.start < centre && centre < range.end)
        range.setSkewForCentre (centre);
}

} // namespace orva
