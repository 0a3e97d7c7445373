#include "markdown/renderer/MarkdownRenderer.h"
#include "base/data/UndoStep.h"
#include "markdown/elements/Headline.h"
#include "markdown/providers/ImageProvider.h"
#include "markdown/resolvers/LinkResolver.h"

namespace orva
{

/** Undo of a followed link */
class MarkdownRenderer::NavigationAction : public UndoStep
{
public:
    NavigationAction (MarkdownRenderer& r, const MarkdownLink& link)
        : lastY (r.currentY), lastLink (r.getLastLink()), newLink (link), renderer (&r) {}

private:
    void go (Way way) override
    {
        if (renderer == nullptr || (way == Way::forward && std::exchange (isNew, false)))
            return;

        renderer->MarkdownParser::gotoLink (way == Way::forward ? newLink : lastLink);

        if (way == Way::back)
            renderer->scrollToY (lastY);
    }

    const float lastY;
    const MarkdownLink lastLink, newLink;
    const WeakReference<MarkdownRenderer> renderer;
    bool isNew = true;          // then the link was followed already
};

MarkdownRenderer::MarkdownRenderer (const juce::String& text) : MarkdownParser (text) {}

void MarkdownRenderer::parse()
{
    layoutWidth = -1.0f;
    isNewLayout = true;
    MarkdownParser::parse();

    if (getParseResult().failed() && ! tellsFaults)
        showPlainText (getText());

    listeners.call ([result = getParseResult()] (Listener& listener) { listener.markdownWasParsed (result); });
}

bool MarkdownRenderer::gotoLink (const MarkdownLink& link)
{
    // Nothing lies before the first page, and web pages open elsewhere.
    if (! getLastLink().isValid() || link.getType() == MarkdownLink::Type::WebLink)
        return MarkdownParser::gotoLink (link);

    auto step = std::make_unique<NavigationAction> (*this, link);       // remembers where we are

    if (! MarkdownParser::gotoLink (link))
        return false;

    undoManager.beginNewTransaction ("New Link");
    return undoManager.perform (step.release());
}

//==============================================================================
void MarkdownRenderer::layOut()
{
    auto y = 0.0f;

    for (auto* element : getElements())
    {
        if (auto* headline = dynamic_cast<Headline*> (element))
            headline->anchorY = y;

        y += (float) element->getTopMargin() + element->getHeightForWidth (layoutWidth);
    }

    totalHeight = y;
    isNewLayout = true;
}

float MarkdownRenderer::getHeightForWidth (float width)
{
    if (width != layoutWidth)
    {
        layoutWidth = width;
        layOut();
    }

    return totalHeight;
}

void MarkdownRenderer::updateHeadlinePositions()
{
    const auto y = currentY;        // listeners may scroll
    layOut();
    listeners.call ([result = getParseResult()] (Listener& listener) { listener.markdownWasParsed (result); });
    scrollToY (y);
}

void MarkdownRenderer::draw (juce::Graphics& g, juce::Rectangle<float> area, juce::Rectangle<int> viewedArea)
{
    for (auto* element : getElements())
    {
        const auto height = element->getHeightForWidth (area.getWidth());
        area.removeFromTop ((float) element->getTopMargin());
        const auto band = area.removeFromTop (height);

        // Some draw a little above their band.
        if (isNewLayout || viewedArea.isEmpty() || band.getSmallestIntegerContainer().expanded (0, 40).intersects (viewedArea))
            element->draw (g, band);
    }

    isNewLayout = false;
}

MarkdownParser::HyperLink MarkdownRenderer::getHyperlinkAt (juce::Point<float> position, float pageWidth) const
{
    auto top = 0.0f;

    for (auto* element : getElements())
    {
        const auto bottom = top + (float) element->getTopMargin() + element->getHeightForWidth (pageWidth);

        if (position.y >= top && position.y < bottom && position.x >= 0.0f && position.x < pageWidth)
            for (const auto& link : element->hyperLinks)
                for (const auto& box : link.area)
                    if (box.contains (position.translated (0.0f, -top)))
                        return link;

        top = bottom;
    }

    return {};
}

MarkdownParser::Headline* MarkdownRenderer::getHeadlineAt (float y) const
{
    Headline* found = nullptr;

    for (auto* element : getElements())
        if (auto* headline = dynamic_cast<Headline*> (element))
            if (headline->anchorY <= y)
                found = headline;

    return found;
}

//==============================================================================
void MarkdownRenderer::scrollToY (float y)
{
    currentY = y;

    juce::MessageManager::callAsync ([renderer = WeakReference<MarkdownRenderer> (this), y]
    {
        if (renderer != nullptr)
            renderer->listeners.call ([y] (Listener& listener) { listener.scrollToAnchor (y); });
    });
}

void MarkdownRenderer::jumpToAnchor()
{
    if (layoutWidth < 0.0f)
        return;

    const auto anchor = getLastLink().toString (MarkdownLink::Format::AnchorWithHash);

    if (anchor.isEmpty())
        return scrollToY (0.0f);

    layOut();

    for (auto* element : getElements())
        if (auto* headline = dynamic_cast<Headline*> (element))
            if (headline->hasAnchor (anchor))
                scrollToY (headline->anchorY);
}

//==============================================================================
void MarkdownRenderer::removeCreatedComponents()
{
    if (auto* target = targetComponent.get())
        for (auto* element : getElements())
            if (auto* component = element->createComponent (target->getWidth()))
                target->removeChildComponent (component);
}

void MarkdownRenderer::setTargetComponent (juce::Component* newTarget)
{
    if (newTarget == targetComponent.get())
        return;

    removeCreatedComponents();
    targetComponent = newTarget;
}

void MarkdownRenderer::setBounds (int x, int y, int width)
{
    componentX = x;
    componentStartY = y;
    fixedWidth = width;
}

void MarkdownRenderer::updateCreatedComponents()
{
    auto* target = targetComponent.get();

    if (target == nullptr || target->getWidth() == 0)
        return;

    const auto width = fixedWidth != 0 ? fixedWidth : target->getWidth();
    auto y = (float) componentStartY;

    for (auto* element : getElements())
    {
        y += (float) element->getTopMargin();

        if (auto* component = element->createComponent (width))
        {
            if (component->getParentComponent() == nullptr)
                target->addAndMakeVisible (component);

            component->setTopLeftPosition (componentX, (int) y);
        }

        y += element->getHeightForWidth ((float) width);
    }
}

} // namespace orva
