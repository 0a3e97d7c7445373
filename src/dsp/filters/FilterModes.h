#pragma once

#include <iterator>

namespace orva
{

/** The filters that a FilterBank offers, in the order that presets and scripts number them. */
enum class FilterMode
{
    LowPass,
    HighPass,
    LowShelf,
    HighShelf,
    Peak,
    ResoLow,
    StateVariableLP,
    StateVariableHP,
    MoogLP,
    OnePoleLowPass,
    OnePoleHighPass,
    StateVariablePeak,
    StateVariableNotch,
    StateVariableBandPass,
    Allpass,
    LadderFourPoleLP,
    LadderFourPoleHP,
    RingMod
};

inline constexpr const char* filterModeNames[] { "LowPass", "HighPass", "LowShelf", "HighShelf", "Peak", "ResoLow",
                                                 "StateVariableLP", "StateVariableHP", "MoogLP", "OnePoleLowPass",
                                                 "OnePoleHighPass", "StateVariablePeak", "StateVariableNotch",
                                                 "StateVariableBandPass", "Allpass", "LadderFourPoleLP",
                                                 "LadderFourPoleHP", "RingMod" };

inline constexpr int numFilterModes = static_cast<int> (std::size (filterModeNames));

} // namespace orva
