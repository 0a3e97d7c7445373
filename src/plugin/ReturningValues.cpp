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

bool ReturningValues::isLastExpected() const noexcept
{
    return isExpected (values[(numAdded - 1) % values.size()]);
}

ReturningValues::Origin ReturningValues::findOrigin (float value) noexcept
{
    const auto first = numAdded.load();     // the oldest
    auto wasTold = false;

    for (juce::uint32 i = 0; i < values.size(); ++i)
    {
        auto& place = values[(first + i) % values.size()];
        auto told = place.load();

        if (std::abs (told.value - value) >= 1.0e-6f || ! isRecent (told))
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
