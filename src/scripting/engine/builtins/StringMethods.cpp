#include "scripting/engine/builtins/BuiltinClass.h"
#include "base/debug/ScriptComplaint.h"
#include "base/text/CharacterClass.h"
#include "base/text/ReplaceAll.h"
#include "scripting/engine/run/DeepValues.h"

namespace orva::script
{

namespace
{
    using Args = const juce::var::NativeFunctionArgs&;

    juce::String textOf (Args a)                    { return a.thisObject.toString(); }
    juce::String textAt (Args a, int index)         { return getArgument (a, index).toString(); }
    int intAt (Args a, int index)                   { return static_cast<int> (getArgument (a, index)); }

    juce::String characterAt (const juce::String& text, int index)
    {
        return index >= 0 ? text.substring (index, index + 1) : juce::String();
    }

    /** Of makers who know JavaScript. */
    void complain (bool isOtherwise, const char* what)
    {
        if (isOtherwise)
            ScriptComplaint::add ([&] { return what; });
    }

    juce::var substring (Args a)
    {
        complain (a.numArguments < 2, "text.substring() is empty without an end: write text.substring (start, text.length)");
        const auto start = juce::jmax (0, intAt (a, 0)), end = intAt (a, 1);
        return end > start ? textOf (a).substring (start, end) : juce::String();
    }

    juce::var indexOf (Args a)
    {
        complain (intAt (a, 1) != 0, "text.indexOf() always begins at the start of the text");
        return textOf (a).indexOf (textAt (a, 0));
    }

    juce::var charAt (Args a)                       { return characterAt (textOf (a), intAt (a, 0)); }
    juce::var charCodeAt (Args a)                   { return static_cast<int> (characterAt (textOf (a), intAt (a, 0))[0]); }
    juce::var toLowerCase (Args a)                  { return CharacterClass::toLowerCase (textOf (a)); }
    juce::var toUpperCase (Args a)                  { return CharacterClass::toUpperCase (textOf (a)); }
    juce::var trim (Args a)                         { return textOf (a).trim(); }

    juce::var fromCharCode (Args a)
    {
        constexpr int lastCodePoint = 0x10ffff;
        const auto code = intAt (a, 0);
        return code > 0 && code <= lastCodePoint ? juce::String::charToString (static_cast<juce::juce_wchar> (code)) : juce::String();
    }

    juce::var replace (Args a)
    {
        const auto old = textAt (a, 0);

        if (old.isEmpty())
            return textOf (a);

        const auto text = replaceAll (textOf (a), old.toRawUTF8(), textAt (a, 1).toRawUTF8(), maxTextBytes);
        checkLength (countBytes (text));
        return text;
    }

    juce::var lastIndexOf (Args a)
    {
        const auto wanted = textAt (a, 0);
        return wanted.isEmpty() ? -1 : textOf (a).lastIndexOf (wanted);
    }

    juce::var concat (Args a)
    {
        auto text = textOf (a);

        for (int i = 0; i < a.numArguments; ++i)
        {
            const auto next = a.arguments[i].toString();
            checkLength (countBytes (text) + countBytes (next));
            text << next;
        }

        return text;
    }

    /** Only the first character of the separator counts. Without any piece the result is void, no empty array. */
    juce::var split (Args a)
    {
        const auto text = textOf (a);
        const auto separator = textAt (a, 0);
        juce::var pieces;
        complain (separator.length() > 1, "text.split() looks only for the first character of what it gets");

        if (separator.isEmpty())
        {
            for (auto c = text.getCharPointer(); ! c.isEmpty();)
                pieces.append (juce::String::charToString (c.getAndAdvance()));
        }
        else
        {
            for (auto& piece : juce::StringArray::fromTokens (text, separator.substring (0, 1), {}))
                pieces.append (piece);
        }

        return pieces;
    }

    constexpr NativeMethod methods[] =
    {
        { "substring", substring }, { "indexOf", indexOf }, { "charAt", charAt }, { "charCodeAt", charCodeAt },
        { "fromCharCode", fromCharCode }, { "replace", replace }, { "split", split }, { "lastIndexOf", lastIndexOf },
        { "toLowerCase", toLowerCase }, { "toUpperCase", toUpperCase }, { "trim", trim }, { "concat", concat }
    };
}

BuiltinClass::Methods getStringMethods() noexcept    { return methods; }

} // namespace orva::script
