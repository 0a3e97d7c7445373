/*
 * Copies and frees the references behind vars that are more than their bits. copyOtherBits hands
 * its caller one owned reference, and releaseOtherBits gives one back through releaseVar, which
 * takes nested containers apart with a list of pending work.
 */
#include "base/variables/ReleaseVar.h"

#include <vector>
#include "base/variables/IndexedObject.h"

namespace orva
{

/** True when releasing the var frees an array or object that may hold further ones. */
static bool freesContainer (const juce::var& value) noexcept
{
    const auto& bits = bitsOf (value);

    return (bits.type == varTypes.array || bits.type == varTypes.object)
        && bits.object != nullptr && bits.object->getReferenceCount() == 1;
}

static void moveContainersOut (juce::var& owner, std::vector<juce::var>& result)
{
    const auto moveOut = [&result] (juce::var& value)
    {
        if (freesContainer (value))
            result.push_back (std::move (value));
    };

    if (auto* elements = owner.getArray())
    {
        for (auto& element : *elements)
            moveOut (element);
    }
    else if (auto* object = getPlainObject (owner))
    {
        for (auto& property : object->getProperties())
            moveOut (const_cast<juce::var&> (property.value));
    }
}

VarBits copyOtherBits (const juce::var& value)
{
    if (isPlain (value))
        return bitsOf (value);

    juce::var copy (value);
    // The copy is left void, so its destructor gives nothing back: the reference it took now
    // belongs to the returned bits.
    return std::exchange (bitsOf (copy), { varTypes.none, 0 });
}

void releaseOtherBits (VarBits bits) noexcept
{
    if (! isPlainType (bits.type))
        releaseVar (reinterpret_cast<juce::var&> (bits));
}

void releaseVar (juce::var& value) noexcept
{
    if (freesContainer (value))
    {
        std::vector<juce::var> pending;
        moveContainersOut (value, pending);

        // Each container is emptied before `next` is destroyed. For [[1], [2, [3]]] the list holds
        // [1] and [2, [3]]; the latter is popped, [3] is pushed, and only then is the rest freed.
        while (! pending.empty())
        {
            auto next = std::move (pending.back());
            pending.pop_back();
            moveContainersOut (next, pending);
        }
    }

    value = juce::var();
}

} // namespace orva
