#include "scripting/engine/builtins/BuiltinClass.h"
#include "scripting/engine/root/RootObject.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

namespace
{
    using Args = const juce::var::NativeFunctionArgs&;

    /** Null inside a function, where `this` is the call's own object. */
    RootObject* getRoot (Args a)        { return dynamic_cast<RootObject*> (a.thisObject.getObject()); }

    juce::var exec (Args a)
    {
        if (auto* root = getRoot (a))
            root->execute (getArgument (a, 0).toString(), false);

        return juce::var::undefined();
    }

    juce::var eval (Args a)
    {
        auto* root = getRoot (a);
        return root != nullptr ? root->evaluate (getArgument (a, 0).toString()) : juce::var::undefined();
    }

    juce::var trace (Args a)            { return toJson (getArgument (a, 0)); }
    juce::var charToInt (Args a)        { return static_cast<int> (getArgument (a, 0).toString()[0]); }

    /** Every octal digit counts, whatever stands between them. */
    juce::int64 parseOctal (const juce::String& text)
    {
        std::uint64_t value = 0;

        for (auto c = text.getCharPointer(); ! c.isEmpty(); ++c)
            if (*c >= '0' && *c <= '7')
                value = (value << 3) | static_cast<std::uint64_t> (*c - '0');

        return static_cast<juce::int64> (value & std::numeric_limits<juce::int64>::max());
    }

    juce::var parseInt (Args a)
    {
        const auto& value = getArgument (a, 0);

        if (isReal (value))
        {
            const auto number = bitsOf (value).real;
            return std::abs (number) <= std::numeric_limits<int>::max() ? static_cast<int> (number) : 0;
        }

        if (isInteger (value))
            return toInt64 (value);

        const auto text = value.toString().trim();

        if (text[0] != '0')             return juce::int64 (std::strtoll (text.toRawUTF8(), nullptr, 10));
        if (text.startsWith ("0x"))     return text.substring (2).getHexValue64();

        return parseOctal (text);
    }

    juce::var typeOf (Args a)           { return getTypeName (getArgument (a, 0)); }

    constexpr NativeMethod functions[] =
    {
        { "exec", exec }, { "eval", eval }, { "trace", trace }, { "charToInt", charToInt }, { "parseInt", parseInt }, { "typeof", typeOf }
    };

    constexpr NativeMethod integerMethods[] = { { "parseInt", parseInt } };
}

BuiltinClass::Methods getGlobalFunctions() noexcept     { return functions; }
BuiltinClass::Methods getIntegerMethods() noexcept      { return integerMethods; }

} // namespace orva::script
