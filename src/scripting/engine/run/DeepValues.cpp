#include "scripting/engine/run/DeepValues.h"
#include "base/checked/CheckedInput.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

namespace
{
    /** Knows the arrays and objects around the present one, and counts all: one that holds another twice, over many levels, has no end in practice. */
    class Walk
    {
    public:
        explicit Walk (bool leavesOut = false) noexcept : leavesOutLoops (leavesOut) {}

        /** Whether the value is left out, where it would fail. */
        bool leavesOut (const juce::var& value) const noexcept
        {
            return leavesOutLoops && (depth == maxDepth || numContainers == maxContainers || std::find (around.begin(), around.begin() + depth, bitsOf (value).object) != around.begin() + depth);
        }

        class Level
        {
        public:
            Level (Walk& w, const juce::var& container) : walk (w)
            {
                if (walk.depth == maxDepth)                 throw juce::String ("Object contains itself or is nested too deeply");
                if (++walk.numContainers > maxContainers)   throw juce::String ("Object is too large");

                walk.around[static_cast<size_t> (walk.depth++)] = bitsOf (container).object;
            }

            ~Level()    { --walk.depth; }

        private:
            Walk& walk;
        };

    private:
        static constexpr int maxDepth = 200, maxContainers = 1 << 20;
        const bool leavesOutLoops;
        std::array<const void*, maxDepth> around;
        int depth = 0, numContainers = 0;
    };

    bool isEqual (const juce::var& a, const juce::var& b, Walk& walk)
    {
        if (! isArray (a) || ! isArray (b))
            return a == b;

        if (bitsOf (a).object == bitsOf (b).object)
            return true;

        const Walk::Level level (walk, a);
        const auto left = SharedArray (a).copy(), right = SharedArray (b).copy();

        return std::equal (left.begin(), left.end(), right.begin(), right.end(),
                           [&walk] (auto& x, auto& y) { return isEqual (x, y, walk); });
    }

    juce::var clone (const juce::var& value, Walk& walk)
    {
        if (isArray (value))
        {
            const Walk::Level level (walk, value);
            auto elements = SharedArray (value).copy();

            for (auto& element : elements)
                element = clone (juce::var (element), walk);

            return elements;
        }

        if (auto* object = getPlainObject (value))
        {
            const Walk::Level level (walk, value);
            juce::DynamicObject::Ptr copy (new IndexedObject());

            for (auto& property : SharedProperties (*object).copy())
                copy->setProperty (property.name, clone (property.value, walk));

            return copy.get();
        }

        if (! isObject (value))
            return value;

        auto* object = value.getDynamicObject();
        return object != nullptr ? juce::var (object->clone().get()) : juce::var();
    }

    bool isFunction (const juce::var& value)
    {
        const ObjectKind kind (value);
        return value.isMethod() || kind.getFunction() != nullptr || kind.getInlineFunction() != nullptr;
    }

    /** What JSON can hold. */
    juce::var copyData (const juce::var& value, Walk& walk)
    {
        if ((isArray (value) || isObject (value)) && walk.leavesOut (value))
            return {};

        if (isArray (value))
        {
            const Walk::Level level (walk, value);
            auto elements = SharedArray (value).copy();

            for (auto& element : elements)
                element = copyData (juce::var (element), walk);

            return elements;
        }

        if (value.isUndefined() || isFunction (value) || (value.isDouble() && ! std::isfinite (static_cast<double> (value))))
            return {};

        if (! isObject (value))
            return value;

        auto* object = value.getDynamicObject();

        if (object == nullptr)
            return {};

        const Walk::Level level (walk, value);
        juce::DynamicObject::Ptr copy (new IndexedObject());

        for (auto& property : SharedProperties (*object).copy())
            if (! isFunction (property.value))
                copy->setProperty (property.name, copyData (property.value, walk));

        return copy.get();
    }
}

//==============================================================================
bool isEqual (const juce::var& a, const juce::var& b)
{
    Walk walk;
    return isEqual (a, b, walk);
}

juce::var cloneDeeply (const juce::var& value)
{
    Walk walk;
    return clone (value, walk);
}

void checkLength (size_t numBytes)
{
    if (numBytes > maxTextBytes)
        throw juce::String ("The text is too long");
}

juce::String toJson (const juce::var& value, int maxDecimalPlaces, bool allOnOneLine)
{
    Walk walk;
    return juce::JSON::toString (copyData (value, walk), allOnOneLine, maxDecimalPlaces);
}

juce::String toJsonWithoutLoops (const juce::var& value)
{
    Walk walk (true);
    return juce::JSON::toString (copyData (value, walk), true, 15);
}

juce::var fromJson (const juce::String& text)
{
    juce::var value, list;

    if (checked::parseJson (text, value).wasOk())
        return value;

    // The parser takes bare texts and numbers only in an array.
    checked::parseJson ("[" + text + "]", list);
    return list.size() == 1 ? list[0] : juce::var();
}

} // namespace orva::script
