#pragma once

#include <juce_core/juce_core.h>

namespace orva::script
{

class RootObject;

/** The script that a function belongs to. Functions may outlive it, in variables that several scripts share: then they can't be
    called any more. */
class HomeScript : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<HomeScript>;

    explicit HomeScript (RootObject& r) noexcept : root (&r) {}

    /** Any thread. Throws a juce::String when the script is gone. */
    juce::ReferenceCountedObjectPtr<RootObject> get() const;

    /** The script is about to be deleted. */
    void clear() noexcept;

private:
    juce::SpinLock lock;
    RootObject* root;
};

} // namespace orva::script
