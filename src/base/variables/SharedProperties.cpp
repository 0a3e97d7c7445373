#include "base/variables/SharedProperties.h"
#include <typeinfo>
#include "base/variables/ReleaseVar.h"
#include "base/variables/VirtualTableCache.h"

namespace orva
{

std::uint16_t SharedProperties::classify (const juce::ReferenceCountedObject& object)
{
    if (dynamic_cast<const VariableObject*> (&object) != nullptr)
        return static_cast<std::uint16_t> (Kind::variables);

    return static_cast<std::uint16_t> (typeid (object) == typeid (juce::DynamicObject) ? Kind::plain : Kind::other);
}

SharedProperties::SharedProperties (juce::DynamicObject& o) noexcept
    : object (o), kind (static_cast<Kind> (classBitsOf<classify> (o)))
{
}

/** The index of the name, or -1. Call it with the lock held. */
int SharedProperties::find (const juce::Identifier& name, Hint& hint) const noexcept
{
    const auto& list = getList();
    const auto expected = hint.load (std::memory_order_relaxed);

    if (static_cast<unsigned> (expected) < static_cast<unsigned> (list.numUsed) && list.elements[expected].name == name)
        return expected;

    for (int i = 0; i < list.numUsed; ++i)
    {
        if (list.elements[i].name == name)
        {
            hint.store (i, std::memory_order_relaxed);
            return i;
        }
    }

    return -1;
}

bool SharedProperties::read (const juce::Identifier& name, juce::var& newVar, Hint& hint, bool evenMethods) const
{
    if (kind == Kind::variables)
    {
        const auto* slot = getVariables().getVariables().find (name);
        return slot != nullptr && (! slot->read (newVar).isMethod() || evenMethods);
    }

    const ContainerLock lock (&object);

    if (kind == Kind::other)
    {
        if (! object.hasProperty (name) && ! (evenMethods && object.hasMethod (name)))
            return false;

        newVar = object.getProperty (name);
        return true;
    }

    const auto index = find (name, hint);

    if (index < 0)
        return false;

    const auto& value = getList().elements[index].value;

    if (isPlain (value))
        bitsOf (newVar) = bitsOf (value);
    else if (evenMethods || bitsOf (value).type != varTypes.method)
        newVar = value;
    else
        return false;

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

    while (! tryToWrite (name, bits, hint))
        getList().grow (&object);

    releaseBits (bits);
}

/** Leaves in `bits` what was replaced. False when there is no room for a new property. */
bool SharedProperties::tryToWrite (const juce::Identifier& name, VarBits& bits, Hint& hint) noexcept
{
    auto& list = getList();
    const ContainerLock lock (&object);

    if (const auto index = find (name, hint); index >= 0)
    {
        std::swap (bitsOf (list.elements[index].value), bits);
        return true;
    }

    if (list.isFull())
        return false;

    auto& place = list.open (list.numUsed);
    new (&place.name) juce::Identifier (name);
    bitsOf (place.value) = std::exchange (bits, { varTypes.none, 0 });
    return true;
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
    if (const auto name = getName (index); name.isValid())
        write (name, value);
}

void SharedProperties::clear()
{
    jassert (kind == Kind::plain);
    juce::NamedValueSet removed;    // destroyed when the lock was left

    const ContainerLock lock (&object);
    removed = std::move (object.getProperties());
}

juce::NamedValueSet SharedProperties::copy() const
{
    juce::NamedValueSet result;

    for (int i = 0, n = size(); i < n; ++i)
        if (const auto name = getName (i); name.isValid())
            result.set (name, getValue (i));

    return result;
}

} // namespace orva
