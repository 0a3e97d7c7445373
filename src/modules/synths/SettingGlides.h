#pragma once

#include <array>
#include "core/modulation/RangeRamp.h"
#include "core/synth/SoundingVoices.h"

namespace orva
{

/** Settings that all voices of a synthesiser hear: when they are turned while it sounds, they glide. The audio thread's. */
template <size_t numSettings>
class SettingGlides
{
public:
    /** For each range, before its voices. */
    void startRange (const std::array<float, numSettings>& targets, const SoundingVoices& voices, int startSample, int numSamples, double sampleRate) noexcept
    {
        constexpr auto seconds = 0.02;
        const auto length = std::exchange (wasSilent, voices.isEmpty()) ? 0 : static_cast<int> (seconds * sampleRate);

        for (size_t i = 0; i < numSettings; ++i)
            ramps[i].startRange (targets[i], startSample, numSamples, length);
    }

    bool areMoving() const noexcept     { return std::any_of (ramps.begin(), ramps.end(), [] (auto& ramp) { return ramp.isMoving(); }); }

    float getValueAt (size_t setting, int sample) const noexcept    { return ramps[setting].getValueAt (sample); }

private:
    std::array<RangeRamp, numSettings> ramps;
    bool wasSilent = true;
};

} // namespace orva
