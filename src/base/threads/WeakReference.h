#pragma once

#include <atomic>
#include <juce_core/juce_core.h>

namespace orva
{

/** The object's own end of all weak references to it, see ORVA_WEAK_REFERENCEABLE. */
class WeakReferenceMaster
{
public:
    WeakReferenceMaster() : life (new Life()) {}
    ~WeakReferenceMaster()              { clear(); }

    /** All references are null from now on, also those that somebody makes later. */
    void clear() noexcept               { life->hasEnded = true; }

private:
    template <typename, typename>
    friend class WeakReference;

    struct Life : juce::ReferenceCountedObject
    {
        std::atomic<bool> hasEnded { false };
    };

    /** It is there from the start, so that any thread may make references, and the audio thread allocates nothing for one. */
    const juce::ReferenceCountedObjectPtr<Life> life;

    JUCE_DECLARE_NON_COPYABLE (WeakReferenceMaster)
};

/** Refers to an object that others may delete, and is null from then on. Any thread may make, copy and ask references, while JUCE's are
    for one thread. It doesn't keep the object alive: whoever uses that is on the thread that deletes it, or has a lock that the deletion
    takes, too. Where several base classes of an object have a master, the second type says whose counts. */
template <typename Object, typename Base = Object>
class WeakReference
{
public:
    WeakReference() = default;
    WeakReference (Object* o) : object (o), life (o != nullptr ? static_cast<Base*> (o)->masterReference.life : nullptr) {}

    Object* get() const noexcept               { return life != nullptr && ! life->hasEnded ? object : nullptr; }
    operator Object*() const noexcept          { return get(); }
    Object* operator->() const noexcept        { return get(); }

private:
    Object* object = nullptr;
    juce::ReferenceCountedObjectPtr<WeakReferenceMaster::Life> life;
};

} // namespace orva

/** Stands in the private part of a class whose objects others refer to. Classes that inherit from it need none of their own. */
#define ORVA_WEAK_REFERENCEABLE \
    template <typename, typename> friend class ::orva::WeakReference; \
    ::orva::WeakReferenceMaster masterReference;
