#include "ui/documentation/NodeComment.h"
#include "nodes/network/HelpManager.h"

namespace orva
{

MarkdownStyleData createNodeCommentStyle (juce::Colour highlight)
{
    MarkdownStyleData style;
    style.headlineColour = highlight;
    style.fontSize = 15.0f;
    return style;
}

void installNodeCommentMeasurer()
{
    scriptnode::HelpManager::setMeasurer ([] (MainController&, const juce::String& comment, juce::Colour highlight, float width)
    {
        MarkdownRenderer renderer;
        renderer.setStyleData (createNodeCommentStyle (highlight));
        renderer.setNewText (comment);
        return renderer.getHeightForWidth (width);
    });
}

} // namespace orva
