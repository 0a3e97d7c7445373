#include "scripting/engine/parse/BlockCheck.h"

#include <algorithm>
#include <optional>
#include "scripting/engine/lang/TokenIterator.h"

namespace orva::script
{

using namespace TokenTypes;

namespace
{

struct Block
{
    CodeLocation place;
    juce::String name;                  // of a function
    bool isNamespace = false;           // the parser tells that one
    int indentation = 0;                // of the line on which its "{" stands
};

struct Line
{
    int indentation;
    bool beginsHere;
};

/** Goes through a script once, from one brace to the next: a script may be a single long line. */
class LineReader
{
public:
    explicit LineReader (const juce::String& script) : text (script.toRawUTF8())    { beginLine (0); }

    /** The line of a place behind the last one. */
    Line getLine (const CodeLocation& place)
    {
        for (; position < place.position; ++position)
            if (text[position] == '\n')
                beginLine (position + 1);

        return { indentation, start + indentation == place.position };
    }

private:
    void beginLine (int newStart)
    {
        start = newStart;
        indentation = 0;

        while (text[start + indentation] == ' ' || text[start + indentation] == '\t')
            ++indentation;
    }

    const char* const text;
    int position = 0, start = 0, indentation = 0;
};

} // namespace

void checkBlocks (const SourceText& source)
{
    TokenIterator token (source.text, source.fileName);
    LineReader lines (source.text);
    std::vector<Block> open;
    std::optional<Block> next, unclosed;

    /** The function around the innermost block, if there is one. */
    const auto getInnermost = [&open]
    {
        const auto function = std::find_if (open.rbegin(), open.rend(), [] (auto& block) { return block.name.isNotEmpty(); });
        return function != open.rend() ? *function : open.back();
    };

    for (; token.currentType != eof; token.skip())
    {
        if (token.currentType == function_ || token.currentType == namespace_)
        {
            const auto isNamespace = token.currentType == namespace_;
            token.skip();
            next = Block { token.location, token.currentType == identifier && ! isNamespace ? token.currentValue.toString() : juce::String(), isNamespace };
        }

        if (token.currentType == openBrace)
        {
            auto block = next.value_or (Block { token.location, {} });
            block.indentation = lines.getLine (token.location).indentation;
            open.push_back (std::move (block));
            next.reset();
        }
        else if (token.currentType == closeBrace && ! open.empty())
        {
            // The "}" of an outer block, as the indentation shows
            if (const auto line = lines.getLine (token.location); ! unclosed.has_value() && line.beginsHere && line.indentation < open.back().indentation)
                unclosed = getInnermost();

            open.pop_back();

            // Each block had its "}": only the indentation was unusual
            if (open.empty())
                unclosed.reset();
        }
    }

    if (open.empty())
        return;

    const auto block = unclosed.value_or (getInnermost());

    if (! block.isNamespace)
        block.place.throwError ((block.name.isNotEmpty() ? "The function '" + block.name + "'" : juce::String ("This block")) + " isn't closed: a '}' is missing");
}

} // namespace orva::script
