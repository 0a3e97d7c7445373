#include "nodes/algorithm/ProcessData.h"

namespace scriptnode
{

float ProcessData::getPeak() const noexcept
{
    auto peak = 0.0f;

    for (const auto* channel : getChannels())
    {
        const auto range = juce::FloatVectorOperations::findMinAndMax (channel, size);
        peak = juce::jmax (peak, -range.getStart(), range.getEnd());
    }

    return peak;
}

void ProcessData::applyGlide (juce::SmoothedValue<float>& gain) const noexcept
{
    std::array<float, 64> gains;

    for (int start = 0; start < size; start += static_cast<int> (gains.size()))
    {
        const auto num = juce::jmin (static_cast<int> (gains.size()), size - start);
        std::generate_n (gains.begin(), num, [&gain] { return gain.getNextValue(); });

        for (auto* channel : getChannels())
            juce::FloatVectorOperations::multiply (channel + start, gains.data(), num);
    }
}

} // namespace scriptnode
