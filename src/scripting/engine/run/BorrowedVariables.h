#pragma once

#include <vector>
#include "scripting/engine/run/FunctionFrame.h"

namespace orva::script
{

/** What running functions set without having it to themselves.

    A callback or inline function that says `var x`, and any function that counts with an `i` which it hasn't declared, sets a variable
    of the function object that has called it, or else of the script. It only borrows it. When it ends, the one who had set the
    variable before has his value again; who hadn't finds there what the function has left.

    Several threads borrow the script's variables at once. So each lane has its own value of them, as long as one is borrowed there. */
class BorrowedVariables
{
public:
    BorrowedVariables()     { list.reserve (256); }

    /** One for each function that runs, the innermost last. */
    class Run
    {
    public:
        /** `ownFrame` has the variables that the function has to itself; null for callbacks and inline functions. */
        explicit Run (BorrowedVariables& b, FunctionFrame* ownFrame = nullptr) noexcept
            : borrowed (b), caller (std::exchange (b.running, this)), frame (ownFrame), first (b.list.size()) {}

        ~Run()
        {
            if (borrowed.list.size() > first)
                borrowed.giveBack (*this);

            borrowed.running = caller;
        }

    private:
        friend class BorrowedVariables;

        BorrowedVariables& borrowed;
        const Run* const caller;
        FunctionFrame* const frame;
        const size_t first;             /**< of what it has borrowed, and of what those that it called have left to it */

        JUCE_DECLARE_NON_COPYABLE (Run)
    };

    /** Comes before the running function sets a variable: one of the frame, which may have it already, or if that is null the script's, of
        which the lane has a value of its own. Does nothing outside of functions. */
    void borrow (FunctionFrame*, const juce::Identifier& name, const juce::var* valueInFrame, juce::var& valueInLane);

    /** Whether a running function has borrowed it. */
    bool contains (const FunctionFrame* frame, const juce::var& valueInLane) noexcept   { return find (frame, valueInLane, 0, list.size()) != nullptr; }

    /** The function object that has borrowed that variable of the script last, or null. */
    const FunctionFrame* findCounting (const juce::var& valueInLane) noexcept
    {
        for (const auto* run = running; run != nullptr; run = run->caller)
            if (find (nullptr, valueInLane, run->first, list.size()) != nullptr)
                return run->frame;

        return nullptr;
    }

private:
    struct Variable
    {
        FunctionFrame* frame;
        const juce::Identifier* name;
        juce::var* valueInLane;         /**< tells variables apart, also those of frames */
        VarBits before;                 /**< the value for the caller, which may be absent */
        bool isOwnOfFrame;              /**< set by the function object itself */
        bool isLeft;                    /**< by a function that has ended */
    };

    Variable* find (const FunctionFrame*, const juce::var& valueInLane, size_t begin, size_t end) noexcept;
    void giveBack (const Run&) noexcept;

    std::vector<Variable> list;
    const Run* running = nullptr;
};

} // namespace orva::script
