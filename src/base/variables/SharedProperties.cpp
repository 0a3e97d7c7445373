/*
 * Looks up and changes script properties along one of two paths, chosen by the kind of object.
 * Plain and indexed objects are searched in their property list under the object's lock, while the
 * others go through their own functions or variable slots. A write that lacks room or an
 * up-to-date index leaves the lock, provides what is missing and tries again from the start.
 */
#include "base/variables/SharedProperties.h"
#include "base/variables/ReleaseVar.h"

namespace orva
{

// Classes derived from VariableObject count as variables, but only IndexedObject itself counts as
// indexed. The order of the kinds matters, because `read` takes everything above `indexed` to
// readOther.
std::uint16_t SharedProperties::classify (const juce::ReferenceCountedObject& object)
{
    if (dynamic_cast<const VariableObject*> (&object) != nullptr)
        return static_cast<std::uint16_t> (Kind::variables);

    if (typeid (object) == typeid (IndexedObject))
        return static_cast<std::uint16_t> (Kind::indexed);

    return static_cast<std::uint16_t> (isPlainObject (object) ? Kind::plain : Kind::other);
}

int SharedProperties::search (const juce::Identifier& name, Hint& hint) const noexcept
{
    const auto& list = getList();
    const auto isAt = [&] (int i) { return i < list.numUsed && list.elements[i].name == name; };
    int next = 0, found = -1;

    // The index answers for the first numIndexed names and the loop below for the rest: with 20 of
    // 25 names indexed, it looks at places 20 to 24. After a clear, numIndexed can exceed the
    // size; the index is then ignored and the loop starts at 0.
    if (kind == Kind::indexed && getIndexed().numIndexed <= list.numUsed && (next = getIndexed().numIndexed) > 0)
        found = getIndexed().places.find (NameIndex::hashOf (name), isAt);

    for (; found < 0 && next < list.numUsed; ++next)
        if (isAt (next))
            found = next;

    // Relaxed order is enough, since `find` compares the name at the hinted place before it relies
    // on it.
    if (found >= 0)
        hint.store (found, std::memory_order_relaxed);

    return found;
}

/** Call it without the lock. */
void SharedProperties::indexNewNames()
{
    auto& places = getIndexed().places;
    auto& numIndexed = getIndexed().numIndexed;

    for (;;)
    {
        // Declared outside the locked block, so that an outdated table is freed after the lock was
        // left.
        std::unique_ptr<NameIndex::Table> outdated;
        int numNames = 0;

        {
            const ContainerLock lock (&object);
            const auto& list = getList();
            numNames = list.numUsed;

            if (numIndexed > numNames)      // somebody has cleared the properties
            {
                outdated = places.take();
                numIndexed = 0;
            }

            // Stops early when the table is full. numIndexed keeps the progress, and the next
            // round goes on from there with a larger table.
            for (; numIndexed < numNames && ! places.isFull(); ++numIndexed)
                places.addWithoutGrowing (NameIndex::hashOf (list.elements[numIndexed].name), numIndexed);

            if (numIndexed == numNames)
                return;
        }

        // The table is allocated without the lock. Names may be added or cleared meanwhile, which
        // is why the loop checks everything again.
        auto larger = NameIndex::makeTable (numNames);
        const ContainerLock lock (&object);
        places.growTo (std::move (larger));
    }
}

/** Reads from an object whose class keeps its properties elsewhere. */
bool SharedProperties::readOther (const juce::Identifier& name, juce::var& newVar, bool evenMethods) const
{
    if (kind == Kind::variables)
    {
        // The slot does its own locking, so the object's lock is not needed here.
        const auto* slot = getVariables().getVariables().find (name);
        return slot != nullptr && (! slot->read (newVar).isMethod() || evenMethods);
    }

    const ContainerLock lock (&object);

    // hasProperty of juce::DynamicObject says no to methods, so these need the second question.
    if (! object.hasProperty (name) && ! (evenMethods && object.hasMethod (name)))
        return false;

    newVar = object.getProperty (name);
    return true;
}

void SharedProperties::write (const juce::Identifier& name, const juce::var& value, Hint& hint)
{
    if (kind == Kind::variables)
    {
        getVariables().setProperty (name, value);
        return;
    }

    if (kind == Kind::other)
    {
        juce::var old;      // keeps what is replaced until the lock was left
        const ContainerLock lock (&object);
        old = object.getProperty (name);
        object.setProperty (name, value);
        return;
    }

    auto bits = copyBits (value);

    // An attempt that reports something missing has changed neither the list nor `bits`. Each new
    // attempt searches for the name again, because another thread may have added it in the
    // meantime; adding it unseen would make a duplicate.
    for (auto missing = tryToWrite (name, bits, hint); missing != Missing::nothing; missing = tryToWrite (name, bits, hint))
        missing == Missing::memory ? getList().grow (&object) : indexNewNames();

    releaseBits (bits);
}

/** Leaves in `bits` what was replaced. Tells what a new property needs before there is room for it. */
SharedProperties::Missing SharedProperties::tryToWrite (const juce::Identifier& name, VarBits& bits, Hint& hint) noexcept
{
    auto& list = getList();
    const ContainerLock lock (&object);

    if (const auto index = find (name, hint); index >= 0)
    {
        // The old value leaves through `bits`, and `write` releases it once the lock is gone.
        std::swap (bitsOf (list.elements[index].value), bits);
        return Missing::nothing;
    }

    if (list.isFull())
        return Missing::memory;

    constexpr int maxUnindexed = 16;

    // Up to 16 names may wait for the index before another is added: with none indexed, the 18th
    // name finds 17 waiting and asks for it. A negative difference means that the list was
    // cleared. The index must be rebuilt before the list grows again, or its old places would seem
    // valid once the size caught up with numIndexed.
    if (kind == Kind::indexed && ! juce::isPositiveAndNotGreaterThan (list.numUsed - getIndexed().numIndexed, maxUnindexed))
        return Missing::index;

    auto& place = list.open (list.numUsed);
    new (&place.name) juce::Identifier (name);
    // The list takes over the reference. `bits` become void, so the release in `write` frees
    // nothing.
    bitsOf (place.value) = std::exchange (bits, { varTypes.none, 0 });
    return Missing::nothing;
}

//==============================================================================
int SharedProperties::size() const noexcept
{
    if (kind == Kind::variables)
        return getVariables().getVariables().size();

    const ContainerLock lock (&object);
    return getList().numUsed;
}

juce::Identifier SharedProperties::getName (int index) const
{
    if (! juce::isPositiveAndBelow (index, size()))
        return {};

    if (kind == Kind::variables)
        return getVariables().getVariables()[index].name;

    const ContainerLock lock (&object);
    // The lock was free since `size` was asked, so the index is checked again; a property that has
    // gone gives an invalid name.
    return index < getList().numUsed ? getList().elements[index].name : juce::Identifier();
}

juce::var SharedProperties::getValue (int index) const
{
    if (! juce::isPositiveAndBelow (index, size()))
        return {};

    if (kind == Kind::variables)
        return getVariables().getVariables()[index].value.get();

    const ContainerLock lock (&object);
    return index < getList().numUsed ? getList().elements[index].value : juce::var();
}

void SharedProperties::setValue (int index, const juce::var& value)
{
    // The position only serves to find the name, and the write then looks that up. An index
    // outside the list gives an invalid name and changes nothing.
    if (const auto name = getName (index); name.isValid())
        write (name, value);
}

void SharedProperties::clear()
{
    jassert (isPlainObject (object));
    juce::NamedValueSet removed;    // destroyed when the lock was left

    // Declared after `removed` and therefore destroyed before it, which lets the values die
    // without the lock. numIndexed is left alone here: `search` and tryToWrite notice that it
    // exceeds the size.
    const ContainerLock lock (&object);
    removed = std::move (object.getProperties());
}

juce::NamedValueSet SharedProperties::copy() const
{
    juce::NamedValueSet result;
    auto& list = reinterpret_cast<ListBits<Property>&> (result);    // whose own `set` looks through all names

    for (int i = 0, n = size(); i < n; ++i)
    {
        // The result is still local to this function, so its list grows without an owner to lock.
        if (list.isFull())
            list.reserve (nullptr, juce::jmax (n, list.numUsed + 1));

        if (const auto name = getName (i); name.isValid())
            new (&list.open (list.numUsed)) Property { name, getValue (i) };
    }

    return result;
}

} // namespace orva
