#include "base/debug/ScriptComplaint.h"
#include "base/variables/SharedArray.h"
#include "scripting/engine/builtins/BuiltinClass.h"
#include "scripting/engine/run/DeepValues.h"

namespace orva::script
{

namespace
{
    using Args = const juce::var::NativeFunctionArgs&;

    bool isCalledOnArray (Args a)       { return isArray (a.thisObject); }

    juce::var contains (Args a)
    {
        if (isCalledOnArray (a))
            for (auto& element : SharedArray (a.thisObject).copy())
                if (isEqual (getArgument (a, 0), element))
                    return true;

        return false;
    }

    juce::var remove (Args a)
    {
        if (isCalledOnArray (a))
        {
            SharedArray array (a.thisObject);

            for (int i = array.size(); --i >= 0;)
                if (juce::var element; array.read (i, element) && isEqual (getArgument (a, 0), element))
                    array.remove (i);
        }

        return {};
    }

    juce::var join (Args a)
    {
        const auto separator = getArgument (a, 0).toString();
        juce::StringArray texts;

        if (isCalledOnArray (a))
            for (auto& element : SharedArray (a.thisObject).copy())
                texts.add (element.toString());

        auto numBytes = static_cast<size_t> (texts.size()) * countBytes (separator);

        for (auto& text : texts)
            numBytes += countBytes (text);

        checkLength (numBytes);
        return texts.joinIntoString (separator);
    }

    juce::var push (Args a)
    {
        if (! isCalledOnArray (a))
            return {};

        SharedArray array (a.thisObject);

        for (int i = 0; i < a.numArguments; ++i)
            array.add (a.arguments[i]);

        const auto size = array.size();

        // A loop that never ends would take all memory before its time is up
        if (size > maxArrayLength)
            throw juce::String ("The array is too long");

        return size;
    }

    juce::var insert (Args a)
    {
        if (isCalledOnArray (a))
            for (int i = 1, position = static_cast<int> (getArgument (a, 0)); i < a.numArguments; ++i, ++position)
                SharedArray (a.thisObject).insert (position, a.arguments[i]);

        return {};
    }

    juce::var indexOf (Args a)
    {
        if (! isCalledOnArray (a))
            return -1;

        const auto& wanted = getArgument (a, 0);
        const auto elements = SharedArray (a.thisObject).copy();
        const bool strict = static_cast<int> (getArgument (a, 2)) != 0;

        const auto isSameKind = [&wanted] (const juce::var& element)
        {
            return element.hasSameTypeAs (wanted) || (isInteger (element) && isInteger (wanted));
        };

        for (int i = juce::jmax (0, static_cast<int> (getArgument (a, 1))); i < elements.size(); ++i)
            if (auto& element = elements.getReference (i); (! strict || isSameKind (element)) && isEqual (element, wanted))
                return i;

        return -1;
    }

    juce::var isArrayValue (Args a)     { return isArray (getArgument (a, 0)); }

    juce::var reverse (Args a)
    {
        if (isCalledOnArray (a))
            SharedArray (a.thisObject).change ([] (auto& elements) { std::reverse (elements.begin(), elements.end()); });

        return {};
    }

    juce::var reserve (Args a)
    {
        if (isCalledOnArray (a))
            SharedArray (a.thisObject).reserve (static_cast<int> (getArgument (a, 0)));

        return {};
    }

    juce::var clear (Args a)
    {
        if (isCalledOnArray (a))
            SharedArray (a.thisObject).clear();

        return {};
    }

    /** Numbers by their value. Texts are equal to everything, so they stay where they are. */
    bool isLess (const juce::var& a, const juce::var& b)
    {
        const auto isNumber = [] (const juce::var& v) { return isPlain (v) && ! v.isVoid(); };
        const auto isNothing = [] (const juce::var& v) { return v.isVoid() || v.isUndefined(); };

        if (isNumber (a) && isNumber (b))
            return isReal (a) || isReal (b) ? toDouble (a) < toDouble (b) : toInt64 (a) < toInt64 (b);

        if (a.isObject() && ! (isNothing (a) && isNothing (b)))
            throw juce::String ("Can't compare arrays or objects");

        return false;
    }

    bool hasText (const juce::var& array)
    {
        const auto elements = isArray (array) ? SharedArray (array).copy() : juce::Array<juce::var>();
        return std::any_of (elements.begin(), elements.end(), [] (auto& element) { return isString (element); });
    }

    juce::var sort (Args a)
    {
        if (a.numArguments > 0 || (ScriptComplaint::isListening() && hasText (a.thisObject)))
            ScriptComplaint::add ([] { return "sort() only sorts numbers, from the lowest to the highest: use Engine.sortWithFunction (array, function)"; });

        if (isCalledOnArray (a))
            SharedArray (a.thisObject).change ([] (auto& elements) { std::stable_sort (elements.begin(), elements.end(), isLess); });

        return {};
    }

    constexpr NativeMethod methods[] =
    {
        { "contains", contains }, { "remove", remove }, { "join", join }, { "push", push }, { "sort", sort }, { "insert", insert },
        { "indexOf", indexOf }, { "isArray", isArrayValue }, { "reverse", reverse }, { "reserve", reserve }, { "clear", clear }
    };
}

BuiltinClass::Methods getArrayMethods() noexcept    { return methods; }

} // namespace orva::script
