#pragma once

#include <utility>
#include <juce_core/juce_core.h>

namespace orva
{

class KillStateHandler;
class MainController;

namespace SuspendHelpers
{

/** Keeps the audio side silent while it lives. Before the first audio block, during a state restore and after the
    shutdown it holds nothing. */
class ScopedTicket
{
public:
    ScopedTicket() = default;
    explicit ScopedTicket (MainController*);

    /** Holds in every state, for work that audio must not start into. */
    explicit ScopedTicket (KillStateHandler&) noexcept;

    ScopedTicket (ScopedTicket&&) noexcept;
    ScopedTicket& operator= (ScopedTicket&&) noexcept;
    ~ScopedTicket();

    bool isHeld() const noexcept    { return handler != nullptr; }

private:
    KillStateHandler* handler = nullptr;
};

/** Stands where a ticket is expected, for work that may run while voices play. */
struct FreeTicket
{
    FreeTicket() = default;
    explicit FreeTicket (MainController*) {}
};

/** A queued call with its ticket. */
template <typename Call, typename Ticket>
struct Suspended
{
    Call call;
    Ticket ticket;
};

} // namespace SuspendHelpers
} // namespace orva
