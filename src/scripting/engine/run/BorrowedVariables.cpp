#include "scripting/engine/run/BorrowedVariables.h"

namespace orva::script
{

static void release (const VarBits& value) noexcept
{
    if (value.type != nullptr)
        releaseBits (value);
}

BorrowedVariables::Variable* BorrowedVariables::find (const FunctionFrame* frame, const juce::var& valueInLane, size_t begin, size_t end) noexcept
{
    for (auto i = begin; i < end; ++i)
        if (list[i].valueInLane == &valueInLane && list[i].frame == frame)
            return &list[i];

    return nullptr;
}

void BorrowedVariables::borrow (FunctionFrame* frame, const juce::Identifier& name, const juce::var* valueInFrame, juce::var& valueInLane)
{
    if (running == nullptr)
        return;

    if (auto* known = find (frame, valueInLane, running->first, list.size()))
    {
        known->isLeft = false;
        return;
    }

    const auto* value = frame != nullptr ? valueInFrame : &valueInLane;
    const auto isFound = value != nullptr && isPresent (*value);
    list.emplace_back (frame, &name, &valueInLane, isFound ? copyBits (*value) : VarBits (nullptr, 0), isFound && frame != nullptr && frame->isOwn (*value), false);

    if (frame == nullptr && ! isFound)
        bitsOf (valueInLane) = { varTypes.undefined, 0 };
}

void BorrowedVariables::giveBack (const Run& run) noexcept
{
    const auto* caller = run.caller;
    auto end = run.first;

    for (auto i = run.first; i < list.size(); ++i)
    {
        auto& variable = list[i];
        const auto endsWithFrame = variable.frame != nullptr && variable.frame == run.frame;
        const auto* known = caller != nullptr ? find (variable.frame, *variable.valueInLane, caller->first, run.first) : nullptr;
        const auto wasSetByCaller = caller == nullptr || (variable.isOwnOfFrame && variable.frame == caller->frame) || (known != nullptr && ! known->isLeft);

        if (wasSetByCaller && ! endsWithFrame)
        {
            auto& value = variable.frame != nullptr ? *variable.frame->find (*variable.name) : *variable.valueInLane;
            release (std::exchange (bitsOf (value), variable.before));
        }
        else if (endsWithFrame || known != nullptr)     // nobody asks for the value before
        {
            release (variable.before);
        }
        else                                            // the caller finds the new one, and gives the variable back
        {
            variable.isLeft = true;
            list[end++] = variable;
        }
    }

    list.erase (list.begin() + static_cast<std::ptrdiff_t> (end), list.end());
}

} // namespace orva::script
