#include "plugin/ReturningValues.h"

namespace orva
{

void ReturningValues::add (float value) noexcept
{
    values[numAdded % values.size()] = Told { value, time.load(), 0 };
    ++numAdded;
}

bool ReturningValues::isRecent (const Told& told) const noexcept
{
    return ((time - told.time) & 0x7fffffff) < longestWay;
}

ReturningValues::Told ReturningValues::getLast() const noexcept
{
    return values[(numAdded - 1) % values.size()];
}

bool ReturningValues::isLast (float value) const noexcept      { return isSamePosition (getLast().value, value); }
bool ReturningValues::isLastExpected() const noexcept          { return isExpected (getLast()); }

ReturningValues::Origin ReturningValues::findOrigin (float value) noexcept
{
    const auto first = numAdded.load();     // the oldest
    auto wasTold = false;

    for (juce::uint32 i = 0; i < values.size(); ++i)
    {
        auto& place = values[(first + i) % values.size()];
        auto told = place.load();

        if (! isSamePosition (told.value, value) || ! isRecent (told))
            continue;

        wasTold = true;

        if (told.hasReturned)
            continue;

        auto returned = told;
        returned.hasReturned = 1;
        place.compare_exchange_strong (told, returned);
        return isLastExpected() ? Origin::unclear : Origin::told;
    }

    // Some hosts hand a value back twice.
    return wasTold ? Origin::unclear : Origin::host;
}

} // namespace orva
