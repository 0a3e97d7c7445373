#include "markdown/elements/CodeComponents.h"
#include "markdown/text/JavascriptTokeniser.h"
#include "markdown/text/SnippetTokeniser.h"

namespace orva
{

static constexpr auto maxLinesBeforeCollapse = 20;

using SyntaxType = MarkdownParser::CodeBlock::SyntaxType;

static std::unique_ptr<juce::CodeTokeniser> createTokeniser (SyntaxType syntax)
{
    switch (syntax)
    {
        case SyntaxType::Undefined:     return nullptr;
        case SyntaxType::Cpp:           return std::make_unique<juce::CPlusPlusCodeTokeniser>();
        case SyntaxType::Xml:           return std::make_unique<juce::XmlTokeniser>();
        case SyntaxType::Snippet:       return std::make_unique<SnippetTokeniser>();
        default:                        return std::make_unique<JavascriptTokeniser>();
    }
}

//==============================================================================
/** Leaves the wheel to the page. */
class MarkdownCodeEditor::Editor : public juce::CodeEditorComponent
{
public:
    using juce::CodeEditorComponent::CodeEditorComponent;

    void mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel) override
    {
        if (std::abs (wheel.deltaX) > std::abs (wheel.deltaY))
            juce::CodeEditorComponent::mouseWheelMove (e, wheel);
        else
            juce::Component::mouseWheelMove (e, wheel);
    }
};

class MarkdownCodeEditor::Overlay : public juce::Component
{
public:
    void paint (juce::Graphics& g) override     { g.fillAll (juce::Colour (0xaa262626)); }
};

MarkdownCodeEditor::MarkdownCodeEditor (const MarkdownParser& parser, SyntaxType syntax, const juce::String& code)
    : tokeniser (createTokeniser (syntax))
{
    document.replaceAllContent (code);
    editor = std::make_unique<Editor> (document, tokeniser.get());
    overlay = std::make_unique<Overlay>();

    if (syntax == SyntaxType::Cpp)
        editor->setColourScheme (JavascriptTokeniser().getDefaultColourScheme());   // both have the same kinds of tokens

    editor->setColour (juce::CodeEditorComponent::backgroundColourId, juce::Colour (0xff262626));
    editor->setColour (juce::CodeEditorComponent::defaultTextColourId, juce::Colour (0xffcccccc));
    editor->setColour (juce::CodeEditorComponent::lineNumberTextId, juce::Colour (0xffcccccc));
    editor->setColour (juce::CodeEditorComponent::lineNumberBackgroundId, juce::Colour (0xff363636));
    editor->setColour (juce::CodeEditorComponent::highlightColourId, juce::Colour (0xff666666));
    editor->setColour (juce::CaretComponent::caretColourId, juce::Colour (0xffdddddd));

    for (auto* child : editor->getChildren())
        if (auto* scrollBar = dynamic_cast<juce::ScrollBar*> (child))
            scrollBar->setColour (juce::ScrollBar::thumbColourId, juce::Colour (0x3dffffff));

    editor->setFont (parser.getStyleData().getMonospacedFont());
    editor->setReadOnly (true);

    addAndMakeVisible (*editor);
    addAndMakeVisible (*overlay);
    addAndMakeVisible (expandButton);

    expandButton.onClick = [this]
    {
        expanded = true;
        onHeightChange();
    };
}

MarkdownCodeEditor::~MarkdownCodeEditor() = default;

bool MarkdownCodeEditor::isCollapsed() const
{
    return ! expanded && document.getNumLines() > maxLinesBeforeCollapse;
}

int MarkdownCodeEditor::getPreferredHeight()
{
    return editor->getLineHeight() * (isCollapsed() ? 2 : document.getNumLines() + 2);
}

juce::Rectangle<int> MarkdownCodeEditor::getTextBounds (juce::Range<int> characters) const
{
    if (isCollapsed())
        return getLocalBounds();

    juce::Rectangle<int> bounds;

    for (int i = characters.getStart(); i < characters.getEnd(); ++i)
        bounds = bounds.getUnion (editor->getCharacterBounds ({ document, i }));

    return bounds;
}

void MarkdownCodeEditor::resized()
{
    editor->setBounds (getLocalBounds());
    editor->scrollToLine (0);

    overlay->setVisible (isCollapsed());
    expandButton.setVisible (isCollapsed());

    const auto code = getLocalBounds().withTrimmedLeft (editor->getCharacterBounds ({ document, 0 }).getX());
    overlay->setBounds (code);
    expandButton.setBounds (code.withSizeKeepingCentre (130, editor->getLineHeight()));
}

//==============================================================================
SnapshotMarkdownCodeComponent::SnapshotMarkdownCodeComponent (const MarkdownParser& p, const juce::String& code)
    : parser (p)
    , imageLink (MarkdownParser::CodeBlock::getTileImageLink (code))
{
}

int SnapshotMarkdownCodeComponent::getPreferredHeight()
{
    if (! picture.isValid())
        picture = parser.getPicture (imageLink);

    picture.layOut (800.0f);
    return juce::jmax (50, picture.getHeight());
}

void SnapshotMarkdownCodeComponent::paint (juce::Graphics& g)
{
    picture.drawAt (g, {});
}

} // namespace orva
