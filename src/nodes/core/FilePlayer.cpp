#include "nodes/core/FilePlayer.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

void file_player::process (ProcessData& block) noexcept
{
    const auto& data = getAudioData();
    const auto length = data.getNumSamples();

    if (data.isEmpty() || length <= 0)
        return;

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

void file_player::processFrame (float* frame, int numChannels) noexcept
{
    FrameBlock block (frame, numChannels);
    process (block);
}

NodeForms getFilePlayer()    { return makeForms<file_player>(); }

} // namespace scriptnode::core
