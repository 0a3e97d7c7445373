#include <cstring>
#include <string_view>
#include "base/checked/CheckedInput.h"
#include "base/debug/ScriptComplaint.h"
#include "base/prompts/UserPrompt.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "scripting/processors/JavascriptProcessor.h"

namespace orva
{

void JavascriptProcessor::joinCallbacksToScript (juce::String& script, const juce::String& separator) const
{
    for (int i = 0; i < getNumSnippets(); ++i)
        script << getSnippet (i)->getText() << separator;
}

namespace
{

struct FunctionPlace
{
    std::string_view name;
    const char* start;      // of the word "function"
};

const char* findEndOfLine (const char* p)       { return p + std::strcspn (p, "\n"); }

/** Behind the comment that begins here, if one does. */
const char* skipComment (const char* p, bool isUnfinished)
{
    if (p[0] != '/' || (p[1] != '/' && p[1] != '*'))
        return p;

    if (p[1] == '/')
        return findEndOfLine (p);

    const auto* end = std::strstr (p + 2, "*/");
    return end != nullptr ? end + 2 : isUnfinished ? findEndOfLine (p) : p + std::strlen (p);
}

/** Behind the quote that begins here, or behind this character. */
const char* skipQuote (const char* p, bool isUnfinished)
{
    const auto quote = *p++;

    if (quote != '"' && quote != '\'')
        return p;

    while (*p != 0 && *p != quote && ! (isUnfinished && *p == '\n'))
        p += p[0] == '\\' && p[1] != 0 ? 2 : 1;

    return *p == quote ? p + 1 : p;
}

/** The functions of a script, but for what stands in comments, quotes and blocks. While a script is being written, a comment, a quote
    or a block may have no end yet: with `isUnfinished`, comments and quotes end with their line, and blocks don't count. */
std::vector<FunctionPlace> findFunctions (const char* p, bool isUnfinished)
{
    std::vector<FunctionPlace> found;
    std::string_view words[3];      // the last ones, if nothing but white space and comments has followed
    int depth = 0;

    const auto isNamePart = [] (char c) { return juce::CharacterFunctions::isLetterOrDigit (c) || c == '_' || (c & 0x80) != 0; };

    while (*p != 0)
    {
        if (const auto* end = skipComment (p, isUnfinished); end != p)
        {
            p = end;
        }
        else if (juce::CharacterFunctions::isWhitespace (*p))
        {
            ++p;
        }
        else if (isNamePart (*p))
        {
            const auto* start = p;

            while (isNamePart (*p))
                ++p;

            words[0] = words[1];
            words[1] = words[2];
            words[2] = { start, static_cast<size_t> (p - start) };
        }
        else
        {
            if (*p == '(' && words[1] == "function" && words[0] != "inline" && (depth == 0 || isUnfinished))
                found.push_back ({ words[2], words[1].data() });

            depth += *p == '{' ? 1 : *p == '}' ? -1 : 0;
            p = skipQuote (p, isUnfinished);
            std::fill (std::begin (words), std::end (words), std::string_view());
        }
    }

    return found;
}

} // namespace

/** Where each callback begins in the script, "onInit" at its start; null for those that it lacks. */
std::vector<const char*> JavascriptProcessor::findCallbacks (const juce::String& script) const
{
    std::vector<const char*> starts;

    for (const auto isUnfinished : { false, true })
    {
        const auto functions = findFunctions (script.toRawUTF8(), isUnfinished);
        starts.assign (1, script.toRawUTF8());

        for (int i = 1; i < getNumSnippets(); ++i)
        {
            const auto name = getSnippet (i)->callbackName.toString().toStdString();
            const auto place = std::find_if (functions.begin(), functions.end(), [&] (auto& function) { return function.name == name; });
            starts.push_back (place != functions.end() ? place->start : nullptr);
        }

        if (std::find (starts.begin(), starts.end(), nullptr) == starts.end())
            break;
    }

    return starts;
}

int JavascriptProcessor::findCallback (const juce::String& script, int index) const
{
    const auto* start = findCallbacks (script)[static_cast<size_t> (index)];
    return start != nullptr ? juce::String (script.toUTF8(), juce::CharPointer_UTF8 (start)).length() : -1;
}

juce::String JavascriptProcessor::findMissingCallback (const juce::String& script) const
{
    const auto starts = findCallbacks (script);
    const auto missing = std::find (starts.begin(), starts.end(), nullptr);
    return missing != starts.end() ? getSnippet (static_cast<int> (missing - starts.begin()))->callbackName.toString() : juce::String();
}

bool JavascriptProcessor::splitScriptIntoCallbacks (const juce::String& script)
{
    if (const auto missing = findMissingCallback (script); missing.isNotEmpty())
    {
        reportMissingCallback (missing);
        return false;
    }

    const auto starts = findCallbacks (script);
    const auto* const begin = script.toRawUTF8();

    for (int i = 0; i < getNumSnippets(); ++i)
    {
        // The text behind a callback belongs to it, up to the next one
        const auto* start = starts[static_cast<size_t> (i)];
        const auto* end = begin + script.getNumBytesAsUTF8();

        for (size_t other = 1; other < starts.size(); ++other)
            if (starts[other] > start || i == 0)
                end = std::min (end, starts[other]);

        getSnippet (i)->setText ({ juce::CharPointer_UTF8 (start), juce::CharPointer_UTF8 (end) });
        getSnippet (i)->setNumLinesBefore (static_cast<int> (std::count (begin, start, '\n')));
    }

    return true;
}

void JavascriptProcessor::reportMissingCallback (const juce::String& callbackName)
{
    auto message = "The script you are trying to load is not a valid ORVA script file.\nThe callback " + callbackName + " is not defined.";

    if (ScriptComplaint::isListening())
        message << "\nIt has to stand in the script itself, even if it is empty, and not in a file that it includes.";

    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        mainController->getUserPrompt().showMessage ("Invalid script", message, UserPrompt::Icon::error);

    mainController->getCodeHandler().writeToConsole (message, CodeHandler::Error, getTaskProcessor());
}

bool JavascriptProcessor::readCompressedScript (const juce::String& packedScript)
{
    static constexpr juce::int64 maxBytes = 64 * 1024 * 1024;

    juce::MemoryBlock packed;

    if (! checked::decodeBase64 (packedScript, packed))
        return splitScriptIntoCallbacks ({});    // reports it

    juce::MemoryInputStream input (packed, false);
    juce::GZIPDecompressorInputStream decompressor (&input, false, juce::GZIPDecompressorInputStream::zlibFormat);
    juce::MemoryOutputStream script;
    script.writeFromInputStream (decompressor, maxBytes);

    return splitScriptIntoCallbacks (checked::toText (script.getData(), script.getDataSize()));
}

} // namespace orva
