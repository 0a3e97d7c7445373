#include "markdown/elements/CodeBlock.h"
#include "base/checked/CheckedInput.h"
#include "markdown/elements/CodeComponents.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

MarkdownParser::CodeBlock::CodeBlock (MarkdownParser& parser, SyntaxType type, const juce::String& codeToShow)
    : Element (parser), code (codeToShow), syntax (type) {}

MarkdownParser::CodeBlock::~CodeBlock() = default;

MarkdownParser::CodeBlock::SyntaxType MarkdownParser::CodeBlock::takeSyntaxType (juce::String& code)
{
    static constexpr const char* tags[] { "cpp", "javascript", "!javascript", "!!javascript", "floating-tile", "xml", "snippet", "scriptcontent" };

    for (int i = 0; i < juce::numElementsInArray (tags); ++i)
    {
        if (code.startsWith (tags[i]))
        {
            code = code.substring ((int) strlen (tags[i]));
            return SyntaxType (i + 1);
        }
    }

    return SyntaxType::Undefined;
}

MarkdownCodeComponentBase& MarkdownParser::CodeBlock::getComponent()
{
    if (component == nullptr)
    {
        if (syntax == SyntaxType::FloatingTile)
            component = std::make_unique<SnapshotMarkdownCodeComponent> (parent, code);
        else
            component = std::make_unique<MarkdownCodeEditor> (parent, syntax, code);

        component->onHeightChange = [this]
        {
            invalidateLayout();
            parent.elementWasResized();
        };
    }

    return *component;
}

juce::Component* MarkdownParser::CodeBlock::createComponent (int maxWidth)
{
    auto& c = getComponent();
    c.setSize (maxWidth, c.getPreferredHeight());
    return &c;
}

float MarkdownParser::CodeBlock::layOut (float width)
{
    return (float) createComponent ((int) width)->getHeight() + 20.0f;
}

void MarkdownParser::CodeBlock::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    if (component == nullptr || component->getParentComponent() != nullptr)
        return;

    // A page that is only drawn, such as a message
    const juce::Graphics::ScopedSaveState state (g);
    g.setOrigin (area.getPosition().toInt());
    component->paintEntireComponent (g, true);
}

void MarkdownParser::CodeBlock::searchInContent (const juce::String& searchString)
{
    searchResults.clear();

    for (const auto& range : MarkdownLayout::getMatchRanges (code, searchString, true))
        searchResults.addWithoutMerging (getComponent().getTextBounds (range).toFloat());
}

void MarkdownParser::CodeBlock::addImageLinks (juce::Array<MarkdownLink>& links)
{
    if (syntax == SyntaxType::FloatingTile)
        links.add (getTileImageLink (code));
}

MarkdownLink MarkdownParser::CodeBlock::getTileImageLink (const juce::String& code)
{
    juce::var tile;
    checked::parseJson (code, tile);
    return { {}, "/images/floating-tile_" + tile.getProperty ("Type", {}).toString() + ".png" };
}

juce::String MarkdownParser::CodeBlock::createHtml (SyntaxType syntax, const juce::String& code)
{
    using namespace markdownHtml;

    if (syntax == SyntaxType::FloatingTile)
        return createHtmlTag (createImageTag (getTileImageLink (code)), "p");

    const auto language = syntax == SyntaxType::Cpp ? "clike" : syntax == SyntaxType::Xml ? "xml" : "javascript";

    return "<pre><code class=\"language-" + juce::String (language) + " line-numbers\">"
         + escape (code) + "</code></pre>\n";
}

} // namespace orva
