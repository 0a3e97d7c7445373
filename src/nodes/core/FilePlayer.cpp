#include "nodes/core/FilePlayer.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

template <int NV>
void file_player_impl<NV>::prepare (const PrepareSpecs& specs)
{
    sampleRate = specs.sampleRate;
    positions.prepare (specs);
}

template <int NV>
void file_player_impl<NV>::process (ProcessData& block) noexcept
{
    const auto& data = getAudioData();
    const auto length = data.getNumSamples();

    if (data.isEmpty() || length <= 0)
        return;

    auto& position = positions.get();
    const auto start = std::fmod (position, length);
    const auto step = std::fmod (data.sampleRate / sampleRate, length);

    const auto advance = [&] (double p)
    {
        p += step;
        return p < length ? p : p - length;
    };

    for (int c = 0; c < block.numChannels; ++c)
    {
        const auto* source = data.getReadPointer (static_cast<size_t> (c) % data.channels.size());
        auto p = start;

        for (auto& sample : block.getChannel (c))
        {
            const auto index = static_cast<int> (p);
            const auto fraction = static_cast<float> (p - index);
            sample += source[index] * (1.0f - fraction) + source[index + 1 < length ? index + 1 : 0] * fraction;
            p = advance (p);
        }
    }

    position = std::fmod (start + block.size * step, length);
    setPlaybackPosition (position / length);
}

template <int NV>
void file_player_impl<NV>::skip (double numSamples) noexcept    { positions.get() += numSamples * getAudioData().sampleRate / sampleRate; }

template class file_player_impl<1>;
template class file_player_impl<numPolyVoices>;

NodeForms getFilePlayer()    { return makeForms<file_player_impl<1>, file_player_impl<numPolyVoices>>(); }

} // namespace scriptnode::core
