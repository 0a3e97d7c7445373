#pragma once

#include <memory>
#include <vector>
#include <juce_events/juce_events.h>

namespace orva
{

/** Deletes on the message thread what other threads have done with: objects with timers, or that the interface may be using. */
class MessageThreadBin : private juce::AsyncUpdater
{
public:
    MessageThreadBin() = default;
    ~MessageThreadBin() override    { empty(); }

    /** Any thread but the audio thread. Takes an owning pointer, or a list of them. */
    template <typename Owner>
    void add (Owner owner)
    {
        {
            auto object = std::make_shared<Owner> (std::move (owner));
            const juce::ScopedLock sl (lock);
            objects.push_back (std::move (object));
        }

        triggerAsyncUpdate();
    }

    /** Deletes at once what waits. For the end of an instance. */
    void empty()
    {
        cancelPendingUpdate();
        handleAsyncUpdate();
    }

private:
    void handleAsyncUpdate() override
    {
        // Objects may throw away others while they go.
        for (std::vector<std::shared_ptr<void>> deleted;; deleted.clear())
        {
            {
                const juce::ScopedLock sl (lock);
                deleted.swap (objects);
            }

            if (deleted.empty())
                return;
        }
    }

    juce::CriticalSection lock;
    std::vector<std::shared_ptr<void>> objects;

    JUCE_DECLARE_NON_COPYABLE (MessageThreadBin)
};

} // namespace orva
