#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

class MarkdownCodeComponentBase;

/** The text between two lines of three backticks, in an editor that can't be changed. Code that describes a floating tile is
    shown as the picture of that tile. */
class MarkdownParser::CodeBlock : public Element
{
public:
    enum class SyntaxType
    {
        Undefined,
        Cpp,
        Javascript,
        BangJavascript,
        DoubleBangJavascript,
        FloatingTile,
        Xml,
        Snippet,
        ScriptContent
    };

    CodeBlock (MarkdownParser&, SyntaxType, const juce::String& code);
    ~CodeBlock() override;

    /** By the word that the text begins with, which is cut off. */
    static SyntaxType takeSyntaxType (juce::String& code);

    /** The component shows it on pages that have one. */
    void draw (juce::Graphics&, juce::Rectangle<float> area) override;

    int getTopMargin() const override                       { return 20; }
    juce::Component* createComponent (int maxWidth) override;
    void searchInContent (const juce::String&) override;
    void addImageLinks (juce::Array<MarkdownLink>&) override;
    juce::String getTextForSearch() const override          { return code; }
    juce::String generateHtml() const override              { return createHtml (syntax, code); }

    static juce::String createHtml (SyntaxType, const juce::String& code);

    /** The picture of the tile that the code describes */
    static MarkdownLink getTileImageLink (const juce::String& code);

private:
    float layOut (float width) override;
    MarkdownCodeComponentBase& getComponent();

    std::unique_ptr<MarkdownCodeComponentBase> component;
    const juce::String code;
    const SyntaxType syntax;
};

} // namespace orva
