#pragma once

#include <atomic>
#include "base/variables/NameIndex.h"
#include "scripting/engine/nodes/BlockStatement.h"

namespace orva::script
{

/** A parameter or `local` variable, which exists once per lane. */
struct LaneVariable
{
    juce::Identifier name;
    Place place;

    static const LaneVariable* find (const std::vector<LaneVariable>&, const juce::Identifier&) noexcept;

    /** The names with their values in that scope's lane, for the debugger. */
    static juce::var copyValues (const std::vector<LaneVariable>&, const Scope&);
};

/** The code of a callback or inline function with its local variables. */
struct FunctionBody
{
    /** The place of a local variable, which is added unless it is there. */
    Place addLocal (const juce::Identifier&, LaneMemory&);

    /** Null when there is none of that name. */
    const LaneVariable* findLocal (const juce::Identifier&) const noexcept;

    std::vector<LaneVariable> locals;
    std::unique_ptr<BlockStatement> block;

private:
    NameIndex places;
};

/** A body that a script may define anew while the old one is running: all of them are kept until the end. */
class ReplaceableBody
{
public:
    /** Null before the first definition. */
    const FunctionBody* get() const noexcept            { return current.load (std::memory_order_acquire); }

    void set (std::unique_ptr<FunctionBody> newBody)
    {
        current.store (newBody.get(), std::memory_order_release);
        bodies.push_back (std::move (newBody));
    }

    void clear()                                        { current = nullptr; bodies.clear(); }

private:
    std::atomic<const FunctionBody*> current { nullptr };
    std::vector<std::unique_ptr<FunctionBody>> bodies;
};

} // namespace orva::script
