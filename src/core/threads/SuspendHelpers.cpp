#include "core/threads/SuspendHelpers.h"

#include "core/controller/MainController.h"

namespace orva::SuspendHelpers
{

ScopedTicket::ScopedTicket (MainController* controller)
{
    if (controller != nullptr && controller->getKillStateHandler().isAudioRunning())
        *this = ScopedTicket (controller->getKillStateHandler());
}

ScopedTicket::ScopedTicket (KillStateHandler& h) noexcept : handler (&h)
{
    ++handler->numTickets;
}

ScopedTicket::ScopedTicket (ScopedTicket&& other) noexcept : handler (std::exchange (other.handler, nullptr)) {}

ScopedTicket& ScopedTicket::operator= (ScopedTicket&& other) noexcept
{
    std::swap (handler, other.handler);
    ScopedTicket previous (std::move (other));
    return *this;
}

ScopedTicket::~ScopedTicket()
{
    if (handler != nullptr)
        --handler->numTickets;
}

} // namespace orva::SuspendHelpers
