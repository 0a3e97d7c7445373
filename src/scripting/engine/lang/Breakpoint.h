#pragma once

#include <vector>
#include "base/threads/WeakReference.h"
#include "scripting/engine/lang/Error.h"

namespace orva::script
{

class Scope;
struct LaneVariable;

/** Thrown when a run reaches a breakpoint. Whoever catches it first on its way out adds the local variables. */
struct Breakpoint
{
    /** Is told about breakpoints by the engine. */
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void breakpointWasHit (int index) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    int line = 0, column = 0, charPosition = 0;
    int index = 0;                      /**< from 0 */
    juce::String locationName;
    juce::DynamicObject::Ptr localScope;

    /** "Breakpoint 1 was hit" with its place. */
    Error toString() const;

    /** Keeps the variables of the innermost function that it passes through on its way out. */
    void addLocalScope (const std::vector<LaneVariable>& parameters, const std::vector<LaneVariable>& locals, const Scope&);

    /** Makes the local variables visible to the debugger: they become variables of the root. */
    void copyLocalScope (RootObject&);
};

} // namespace orva::script
