#include "scripting/engine/run/Place.h"

namespace orva::script
{

Place LaneMemory::allocate()
{
    if (numUsedOfLast == Chunk::size)
    {
        chunks.push_back (std::make_unique<Chunk>());
        numUsedOfLast = 0;
    }

    return { Place::Origin::lane, reinterpret_cast<std::uintptr_t> (&chunks.back()->lanes[0][numUsedOfLast++]) };
}

LaneMemory::~LaneMemory()
{
    for (auto& chunk : chunks)
        for (auto& lane : chunk->lanes)
            for (auto& value : lane)
                makeAbsent (reinterpret_cast<juce::var&> (value));
}

} // namespace orva::script
