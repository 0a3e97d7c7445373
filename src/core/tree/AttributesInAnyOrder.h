#pragma once

#include <functional>
#include <unordered_map>
#include <vector>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** While it lives, the order in which this thread first sets the attributes of a module doesn't matter: the result is that of the
    module's own table. There, one that says what others mean comes before them, as a tempo sync does before the time. The controls of
    an interface stand in any order, and so do their values in presets. */
class AttributesInAnyOrder
{
public:
    AttributesInAnyOrder() noexcept : outer (std::exchange (current, this)) {}
    ~AttributesInAnyOrder()                                                     { current = outer; }

    static AttributesInAnyOrder* getCurrent() noexcept                          { return current; }

    /** For Processor: sets it by the function, and once more those that were set too early. */
    void set (Processor&, const Attribute&, float value, const std::function<void (const Attribute&, float)>& setNow);

private:
    struct Given
    {
        const Attribute* attribute;
        float valueBefore, value;
        float valueRead;            // what the module made of it
    };

    struct Module
    {
        WeakReference<Processor> processor;
        std::vector<Given> given;
    };

    std::unordered_map<const Processor*, Module> modules;
    AttributesInAnyOrder* const outer;
    static thread_local AttributesInAnyOrder* current;

    JUCE_DECLARE_NON_COPYABLE (AttributesInAnyOrder)
};

} // namespace orva
