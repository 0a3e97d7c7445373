#pragma once

#include "dsp/fft/RealFft.h"

#include <array>

namespace audiofft
{
/** Real single-precision transforms of every size from 2 to 32768 samples, made up front: for owners that choose the
    size while they draw or play. */
class IppFftSetup
{
public:
    enum class DataType { complexSingle, complexDouble, realSingle, realDouble };

    static constexpr int numOrders = 16;

    IppFftSetup()
    {
        for (int order = 1; order < numOrders; ++order)
            transforms[size_t (order)].prepare (size_t (1) << order);
    }

    /** The transform of 2^order samples, or nullptr: only orders 1 to 15 of `realSingle` exist. */
    orva::RealFft<float>* get (DataType type, int order) noexcept
    {
        const bool exists = type == DataType::realSingle && order >= 1 && order < numOrders;
        return exists ? &transforms[size_t (order)] : nullptr;
    }

private:
    std::array<orva::RealFft<float>, numOrders> transforms;
};
}
