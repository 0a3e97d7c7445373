#pragma once

#include "markdown/elements/CodeBlock.h"
#include "markdown/providers/PagePicture.h"

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** The component of a code block */
class MarkdownCodeComponentBase : public juce::Component
{
public:
    virtual int getPreferredHeight() = 0;
    virtual juce::Rectangle<int> getTextBounds (juce::Range<int> characters) const  { return {}; }

    std::function<void()> onHeightChange;
};

/** The code. A long one shows two lines until it is expanded. */
class MarkdownCodeEditor : public MarkdownCodeComponentBase
{
public:
    MarkdownCodeEditor (const MarkdownParser&, MarkdownParser::CodeBlock::SyntaxType, const juce::String& code);
    ~MarkdownCodeEditor() override;

    int getPreferredHeight() override;
    juce::Rectangle<int> getTextBounds (juce::Range<int> characters) const override;
    void resized() override;

    bool isCollapsed() const;

private:
    class Editor;
    class Overlay;

    juce::CodeDocument document;
    const std::unique_ptr<juce::CodeTokeniser> tokeniser;
    std::unique_ptr<Editor> editor;
    std::unique_ptr<Overlay> overlay;
    juce::TextButton expandButton { "Expand this code" };
    bool expanded = false;
};

/** The picture of a floating tile */
class SnapshotMarkdownCodeComponent : public MarkdownCodeComponentBase
{
public:
    SnapshotMarkdownCodeComponent (const MarkdownParser&, const juce::String& code);

    int getPreferredHeight() override;
    void paint (juce::Graphics&) override;

private:
    const MarkdownParser& parser;
    const MarkdownLink imageLink;
    PagePicture picture;
};

} // namespace orva
