#pragma once

#include "scripting/engine/run/LaneState.h"

namespace orva::script
{

class RootObject;
struct ForInRun;

/** Where code runs: passed to every node. There is one for each run from native code and one for each call of a function
    object; inline functions run in the scope of their caller. */
class Scope
{
public:
    /** The outermost scope, whose variables are those of the root. */
    Scope (RootObject& r, LaneState& s) noexcept
        : root (r), run (s), origins { 0, LaneMemory::getOrigin (s.lane), 0 }
    {
    }

    /** The scope of a call; it sees the variables of its caller. */
    Scope (const Scope& caller, FunctionFrame& f) noexcept
        : parent (&caller), root (caller.root), frame (&f), run (caller.run),
          origins { 0, caller.origins[1], f.getOrigin() }
    {
    }

    /** The object that holds the variables of this level: the frame or the root. */
    juce::DynamicObject& getObject() const noexcept;

    const Scope* const parent = nullptr;
    RootObject& root;
    FunctionFrame* const frame = nullptr;       /**< null in the outermost scope */
    LaneState& run;
    const Place::Origins origins;

    /** The innermost for-in loop that is running. */
    ForInRun* currentLoop = nullptr;

private:
    JUCE_DECLARE_NON_COPYABLE (Scope)
};

} // namespace orva::script
