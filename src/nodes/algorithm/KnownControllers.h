#pragma once

#include "base/events/OrvaEvent.h"

namespace scriptnode
{

/** Where the wheel, the pressure and all controllers are that a program has heard of: one that begins anew has to be told. */
class KnownControllers
{
public:
    void follow (const orva::OrvaEvent& event) noexcept
    {
        if (event.isController() && event.getControllerNumber() < numControllers)
            positions[static_cast<size_t> (event.getControllerNumber())] = { static_cast<uint8_t> (event.getChannel()), static_cast<uint8_t> (event.getControllerValue()) };
        else if (event.isPitchBend())
            wheel = event;
        else if (event.isAftertouch())
            pressure = event;
    }

    /** Calls function (event) for each. */
    template <typename Function>
    void repeat (Function&& function) const
    {
        for (size_t i = 0; i < positions.size(); ++i)
            if (const auto [channel, value] = positions[i]; channel > 0)
                function (orva::OrvaEvent (orva::OrvaEvent::Type::Controller, static_cast<int> (i), value, channel));

        for (const auto& event : { wheel, pressure })
            if (! event.isEmpty())
                function (event);
    }

private:
    struct Position { uint8_t channel = 0, value = 0; };

    static constexpr int numControllers = 120;      // the others have no position: they end all notes, and so on
    std::array<Position, numControllers> positions {};
    orva::OrvaEvent wheel, pressure;
};

} // namespace scriptnode
