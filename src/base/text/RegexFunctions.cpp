#include "base/text/RegexFunctions.h"
#include "base/debug/ScriptComplaint.h"

#include <regex>

namespace orva
{

namespace
{
/** Each letter is one character, also where its bytes are several. The conversion changes the text, so it gets a copy. */
std::wstring toCharacters (juce::String text)       { return text.toWideCharPointer(); }

/** The standard library's usual way of matching needs stack for every character, and ends the process on long texts. Its
    polynomial way doesn't, but knows no back-references. */
class Expression
{
public:
    explicit Expression (const juce::String& source)
    {
        const auto text = toCharacters (source);

        if (text.size() > maxRecursiveLength)
            return;

        isValid = compile (text, std::regex::ECMAScript | std::regex_constants::__polynomial);

        if (! isValid)
            isValid = needsRecursion = compile (text, std::regex::ECMAScript);

        if (! isValid)
            ScriptComplaint::add ([&] { return source.quoted() + " is no regular expression"; });
    }

    bool canMatch (const std::wstring& text) const noexcept
    {
        return isValid && ! (needsRecursion && text.size() > maxRecursiveLength);
    }

    std::wregex regex;

private:
    static constexpr size_t maxRecursiveLength = 10000;

    bool compile (const std::wstring& text, std::regex::flag_type flags)
    {
        try
        {
            regex.assign (text, flags);
            return true;
        }
        catch (const std::regex_error&)
        {
            return false;
        }
    }

    bool isValid = false, needsRecursion = false;
};

template <typename Match>
juce::StringArray getGroups (const Match& match)
{
    juce::StringArray groups;

    for (auto& group : match)
        groups.add (group.str().c_str());

    return groups;
}

/** Calls function (match) for one match after the other until it returns false. */
template <typename Function>
void forEachMatch (const Expression& compiled, const juce::String& text, Function&& function)
{
    const auto characters = toCharacters (text);

    if (! compiled.canMatch (characters))
        return;

    try
    {
        for (std::wsregex_iterator match (characters.begin(), characters.end(), compiled.regex), end; match != end; ++match)
            if (! function (*match))
                return;
    }
    catch (const std::regex_error&) // too complex
    {
    }
}
} // namespace

juce::StringArray RegexFunctions::findAllMatches (const juce::String& expression, const juce::String& text, int group)
{
    juce::StringArray found;

    forEachMatch (Expression (expression), text, [&] (const std::wsmatch& match)
    {
        if (group < (int) match.size())
            found.add (getGroups (match)[group]);

        return true;
    });

    return found;
}

juce::StringArray RegexFunctions::getFirstMatch (const juce::String& expression, const juce::String& text)
{
    juce::StringArray groups;

    forEachMatch (Expression (expression), text, [&] (const std::wsmatch& match)
    {
        groups = getGroups (match);
        return false;
    });

    return groups;
}

//==============================================================================
struct RegexFunctions::Wildcard::Compiled
{
    const Expression expression;
};

RegexFunctions::Wildcard::Wildcard (const juce::String& expression) : compiled (new Compiled { Expression (expression) }) {}
RegexFunctions::Wildcard::~Wildcard() = default;

bool RegexFunctions::Wildcard::matches (const juce::String& text) const
{
    bool found = false;
    forEachMatch (compiled->expression, text, [&found] (const std::wsmatch&) { return ! (found = true); });
    return found;
}

} // namespace orva
