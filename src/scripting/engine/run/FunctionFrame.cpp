#include "scripting/engine/run/FunctionFrame.h"

namespace orva::script
{

static Place placeInFrame (size_t index) noexcept
{
    return { Place::Origin::frame, index * sizeof (VarBits) };
}

int FrameLayout::indexOf (const juce::Identifier& name) const noexcept
{
    return places.find (NameIndex::hashOf (name), [&] (int i) { return names[static_cast<size_t> (i)] == name; });
}

Place FrameLayout::find (const juce::Identifier& name) const noexcept
{
    const auto index = indexOf (name);
    return index >= 0 ? placeInFrame (static_cast<size_t> (index)) : Place();
}

Place FrameLayout::add (const juce::Identifier& name)
{
    if (indexOf (name) < 0)
        addParameter (name);

    return find (name);
}

void FrameLayout::addParameter (const juce::Identifier& name)
{
    if (indexOf (name) < 0)
        places.add (NameIndex::hashOf (name), static_cast<int> (names.size()));

    names.push_back (name);
}

//==============================================================================
FunctionFrame::~FunctionFrame()
{
    releaseValues();
}

void FunctionFrame::begin (FrameLayout& newLayout, const VarBits& thisObject)
{
    borrowedThis = thisObject;

    if (layout != &newLayout)
        layout = &newLayout;

    values.assign (newLayout.getNames().size(), VarBits { nullptr, 0 });
    runningThread.store (juce::Thread::getCurrentThreadId(), std::memory_order_relaxed);
}

void FunctionFrame::copyThis() noexcept
{
    if (const auto object = std::exchange (borrowedThis, { nullptr, 0 }); object.type != nullptr)
        values.front() = copyBits (reinterpret_cast<const juce::var&> (object));
}

void FunctionFrame::end() noexcept
{
    if (getReferenceCount() == 1)
        releaseValues();
    else
        copyThis();

    runningThread.store (nullptr, std::memory_order_release);
}

void FunctionFrame::releaseValues() noexcept
{
    borrowedThis = { nullptr, 0 };

    for (auto& value : values)
        makeAbsent (reinterpret_cast<juce::var&> (value));

    if (! getProperties().isEmpty())
        getProperties().clear();
}

juce::var* FunctionFrame::findOwn (const juce::Identifier& name) noexcept
{
    const auto index = values.empty() ? -1 : layout->indexOf (name);

    if (index == 0)
        copyThis();

    return juce::isPositiveAndBelow (index, values.size()) ? &(*this)[static_cast<size_t> (index)] : nullptr;
}

juce::var* FunctionFrame::find (const juce::Identifier& name) noexcept
{
    if (auto* own = findOwn (name); own != nullptr && isPresent (*own))
        return own;

    return getProperties().isEmpty() ? nullptr : getProperties().getVarPointer (name);
}

//==============================================================================
bool FunctionFrame::isOpen() const noexcept
{
    const auto thread = runningThread.load (std::memory_order_acquire);
    return thread == nullptr || thread == juce::Thread::getCurrentThreadId();
}

const juce::var* FunctionFrame::findOpen (const juce::Identifier& name) const noexcept
{
    return isOpen() ? const_cast<FunctionFrame*> (this)->find (name) : nullptr;
}

bool FunctionFrame::hasProperty (const juce::Identifier& name) const
{
    return findOpen (name) != nullptr;
}

const juce::var& FunctionFrame::getProperty (const juce::Identifier& name) const
{
    static const juce::var none;
    const auto* value = findOpen (name);
    return value != nullptr ? *value : none;
}

void FunctionFrame::setProperty (const juce::Identifier& name, const juce::var& value)
{
    if (! isOpen())
        return;

    if (auto* own = findOwn (name))
        assignPlaced (*own, value);
    else
        getProperties().set (name, value);
}

void FunctionFrame::removeProperty (const juce::Identifier& name)
{
    if (auto* value = const_cast<juce::var*> (findOpen (name)))
        *value = juce::var::undefined();
}

juce::DynamicObject::Ptr FunctionFrame::clone()
{
    juce::DynamicObject::Ptr copy (new juce::DynamicObject());

    if (isOpen())
    {
        for (auto& property : getProperties())
            copy->setProperty (property.name, property.value);

        copyThis();

        for (size_t i = 0; i < values.size(); ++i)
            if (isPresent ((*this)[i]))
                copy->setProperty (layout->getNames()[i], (*this)[i]);
    }

    return copy;
}

void FunctionFrame::writeAsJSON (juce::OutputStream& out, int indentLevel, bool allOnOneLine, int maximumDecimalPlaces)
{
    clone()->writeAsJSON (out, indentLevel, allOnOneLine, maximumDecimalPlaces);
}

} // namespace orva::script
