#include "plugin/PostponedState.h"

#include <condition_variable>
#include <thread>

namespace orva
{

bool PostponedState::PatientLock::tryToEnter()
{
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        return lock.tryEnter();

    std::mutex mutex;
    std::condition_variable decided;
    auto isDecided = false;

    std::thread patience ([&]
    {
        std::unique_lock sl (mutex);

        if (! decided.wait_for (sl, std::chrono::seconds (2), [&] { return isDecided; }))
            lock.abort();
    });

    const auto wasGained = lock.tryEnter();

    {
        const std::scoped_lock sl (mutex);
        isDecided = true;
    }

    decided.notify_one();
    patience.join();
    return wasGained;
}

//==============================================================================
void PostponedState::postpone (const void* newData, int numBytes)
{
    {
        const std::scoped_lock sl (mutex);
        data.replaceAll (newData, static_cast<size_t> (juce::jmax (0, numBytes)));
    }

    triggerAsyncUpdate();
}

void PostponedState::forget()
{
    const std::scoped_lock sl (mutex);
    data.reset();
}

bool PostponedState::copyTo (juce::MemoryBlock& copy) const
{
    const std::scoped_lock sl (mutex);

    if (! data.isEmpty())
        copy = data;

    return ! data.isEmpty();
}

void PostponedState::handleAsyncUpdate()
{
    juce::MemoryBlock state;

    if (! copyTo (state))
        return;

    processor.setStateInformation (state.getData(), static_cast<int> (state.getSize()));
    processor.updateHostDisplay (juce::AudioProcessorListener::ChangeDetails().withParameterInfoChanged (true));      // it has read the old values
}

} // namespace orva
