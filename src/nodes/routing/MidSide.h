#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::routing
{

/** Makes mid and side of left and right, or the other way round. Other signals than stereo pass. */
template <bool encodes>
class MidSide : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;

    void createParameters (ParameterList&) override    {}

    void process (ProcessData& block) noexcept
    {
        if (block.numChannels == 2)
            for (int i = 0; i < block.size; ++i)
                convert (block.data[0][i], block.data[1][i]);
    }

private:
    static void convert (float& first, float& second) noexcept
    {
        constexpr auto factor = encodes ? 0.5f : 1.0f;
        const auto sum = first + second, difference = first - second;
        first = sum * factor;
        second = difference * factor;
    }
};

using MsEncoder = MidSide<true>;
using MsDecoder = MidSide<false>;

} // namespace scriptnode::routing
