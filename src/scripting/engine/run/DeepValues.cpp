#include "scripting/engine/run/DeepValues.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"

namespace orva::script
{

namespace
{
    /** Counts levels, and also all arrays and objects: one that holds another twice, over many levels, has no end in practice. */
    class Walk
    {
    public:
        class Level
        {
        public:
            explicit Level (Walk& w) : walk (w)
            {
                if (++walk.depth > maxDepth)                throw juce::String ("Object contains itself or is nested too deeply");
                if (++walk.numContainers > maxContainers)   throw juce::String ("Object is too large");
            }

            ~Level()    { --walk.depth; }

        private:
            Walk& walk;
        };

    private:
        static constexpr int maxDepth = 200, maxContainers = 1 << 20;
        int depth = 0, numContainers = 0;
    };

    juce::DynamicObject* getPlainObject (const juce::var& value)
    {
        auto* object = isObject (value) ? value.getObject() : nullptr;
        return object != nullptr && typeid (*object) == typeid (juce::DynamicObject) ? static_cast<juce::DynamicObject*> (object) : nullptr;
    }

    bool isEqual (const juce::var& a, const juce::var& b, Walk& walk)
    {
        if (! isArray (a) || ! isArray (b))
            return a == b;

        if (bitsOf (a).object == bitsOf (b).object)
            return true;

        const Walk::Level level (walk);
        const auto left = SharedArray (a).copy(), right = SharedArray (b).copy();

        return std::equal (left.begin(), left.end(), right.begin(), right.end(),
                           [&walk] (auto& x, auto& y) { return isEqual (x, y, walk); });
    }

    juce::var clone (const juce::var& value, Walk& walk)
    {
        if (isArray (value))
        {
            const Walk::Level level (walk);
            auto elements = SharedArray (value).copy();

            for (auto& element : elements)
                element = clone (juce::var (element), walk);

            return elements;
        }

        if (auto* object = getPlainObject (value))
        {
            const Walk::Level level (walk);
            juce::DynamicObject::Ptr copy (new juce::DynamicObject());

            for (auto& property : SharedProperties (*object).copy())
                copy->setProperty (property.name, clone (property.value, walk));

            return copy.get();
        }

        if (! isObject (value))
            return value;

        auto* object = value.getDynamicObject();
        return object != nullptr ? juce::var (object->clone().get()) : juce::var();
    }

    void checkSize (const juce::var& value, Walk& walk)
    {
        if (isArray (value))
        {
            const Walk::Level level (walk);

            for (auto& element : SharedArray (value).copy())
                checkSize (element, walk);
        }
        else if (auto* object = getPlainObject (value))
        {
            const Walk::Level level (walk);

            for (auto& property : SharedProperties (*object).copy())
                checkSize (property.value, walk);
        }
    }

    /** The text "undefined" would make the whole file unreadable. */
    void replaceUndefined (juce::var& value)
    {
        if (value.isUndefined())
        {
            value = juce::var();
        }
        else if (auto* array = value.getArray())
        {
            for (auto& element : *array)
                replaceUndefined (element);
        }
        else if (auto* object = value.getDynamicObject())
        {
            for (int i = 0; i < object->getProperties().size(); ++i)
                replaceUndefined (*object->getProperties().getVarPointerAt (i));
        }
    }
}

//==============================================================================
bool isEqual (const juce::var& a, const juce::var& b)
{
    Walk walk;
    return isEqual (a, b, walk);
}

bool isEqual (const juce::var& a, const juce::var& b, const CodeLocation& location)
{
    try
    {
        return isEqual (a, b);
    }
    catch (const juce::String& message)
    {
        location.throwError (message);
    }
}

juce::var cloneDeeply (const juce::var& value)
{
    Walk walk;
    return clone (value, walk);
}

juce::String toJson (const juce::var& value, int maxDecimalPlaces)
{
    Walk walk;
    checkSize (value, walk);
    return juce::JSON::toString (value, false, maxDecimalPlaces);
}

juce::String toStoredJson (const juce::var& value, int maxDecimalPlaces, bool allOnOneLine)
{
    auto content = cloneDeeply (value);
    replaceUndefined (content);
    return juce::JSON::toString (content, allOnOneLine, maxDecimalPlaces);
}

} // namespace orva::script
