#include "ui/documentation/MarkdownHelpButton.h"

namespace orva
{

static constexpr auto helpButtonSize = 16, helpMargin = 20, maxHelpHeight = 700;

static juce::Path createQuestionMark()
{
    juce::Path sign, line;
    line.addCentredArc (12.0f, 8.5f, 4.0f, 4.0f, 0.0f, -1.6f, 2.2f, true);
    line.quadraticTo (12.0f, 12.5f, 12.0f, 15.0f);
    juce::PathStrokeType (2.4f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (sign, line);
    sign.addEllipse (10.5f, 17.5f, 3.0f, 3.0f);
    sign.addEllipse (0.0f, 0.0f, 24.0f, 24.0f);
    sign.addEllipse (1.8f, 1.8f, 20.4f, 20.4f);
    sign.setUsingNonZeroWinding (false);
    return sign;
}

/** The text, which may outlive its button. A click closes it. */
class MarkdownHelpButton::MarkdownHelp : public juce::Component
{
public:
    MarkdownHelp (const MarkdownRenderer& source, int width)
    {
        page.setStyleData (source.getStyleData());
        page.setNewText (source.getText());
        setSize (width + 2 * helpMargin, juce::jmax (1, (int) page.getHeightForWidth ((float) width)) + 2 * helpMargin);
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (0xff333333));
        page.draw (g, getLocalBounds().reduced (helpMargin).toFloat());
    }

    void mouseDown (const juce::MouseEvent&) override
    {
        if (auto* box = findParentComponentOfClass<juce::CallOutBox>())
            box->dismiss();
    }

private:
    MarkdownRenderer page;
};

//==============================================================================
MarkdownHelpButton::MarkdownHelpButton() : juce::ShapeButton ("?", juce::Colour (0xb3ffffff), juce::Colours::white, juce::Colours::white)
{
    setWantsKeyboardFocus (false);
    setShape (createQuestionMark(), false, true, true);
    setSize (helpButtonSize, helpButtonSize);
}

MarkdownHelpButton::~MarkdownHelpButton()
{
    if (owner != nullptr)
        owner->removeComponentListener (this);
}

MarkdownHelpButton& MarkdownHelpButton::addTo (juce::Component& control, AttachmentType type, const juce::String& markdown)
{
    auto* button = new MarkdownHelpButton();
    button->setHelpText (markdown);
    button->attachTo (&control, type);
    return *button;
}

void MarkdownHelpButton::attachTo (juce::Component* newOwner, AttachmentType type)
{
    if (owner != nullptr)
        owner->removeComponentListener (this);

    owner = newOwner;
    attachmentType = type;

    if (newOwner == nullptr)
        return;

    newOwner->addComponentListener (this);
    componentParentHierarchyChanged (*newOwner);
}

void MarkdownHelpButton::componentParentHierarchyChanged (juce::Component& control)
{
    if (auto* parent = control.getParentComponent())
        parent->addChildComponent (this);

    componentVisibilityChanged (control);
    componentMovedOrResized (control, true, true);
}

void MarkdownHelpButton::componentVisibilityChanged (juce::Component& control)
{
    setVisible (control.isVisible());
}

void MarkdownHelpButton::componentBeingDeleted (juce::Component&)
{
    delete this;
}

void MarkdownHelpButton::componentMovedOrResized (juce::Component& control, bool, bool)
{
    const auto area = control.getBounds();
    const auto centred = area.withSizeKeepingCentre (helpButtonSize, helpButtonSize).getPosition();
    const auto end = juce::jmin (area.getWidth(), 20);

    switch (attachmentType)
    {
        case AttachmentType::Centred:       setTopLeftPosition (centred); break;
        case AttachmentType::InsideLeft:    setTopLeftPosition (area.getWidth() >= 20 ? area.getX() + 2 : centred.x, centred.y); break;
        case AttachmentType::InsideRight:   setTopLeftPosition (area.getRight() - end + (end - helpButtonSize) / 2, centred.y); break;
        case AttachmentType::AboveRight:    setTopLeftPosition (area.getRight() - helpButtonSize, area.getY() - helpButtonSize); break;
        case AttachmentType::TopLeft:       setTopLeftPosition (area.getX() - 20, area.getY() + 2); break;
    }
}

/** The outermost component of the same scale: what is in it grows with the interface. */
static juce::Component& getScaledParent (juce::Component& component)
{
    auto* parent = &component;

    while (! parent->isTransformed() && parent->getParentComponent() != nullptr)
        parent = parent->getParentComponent();

    return *parent;
}

void MarkdownHelpButton::clicked()
{
    if (currentPopup != nullptr)
        return currentPopup->dismiss();

    if (renderer.getText().isEmpty())
        return;

    std::unique_ptr<juce::Component> content = std::make_unique<MarkdownHelp> (renderer, popupWidth);

    auto& window = getScaledParent (*this);

    if (const auto maxHeight = juce::jlimit (100, maxHelpHeight, window.getHeight() - 60); content->getHeight() > maxHeight)
    {
        auto viewport = std::make_unique<juce::Viewport>();
        viewport->setSize (content->getWidth() + viewport->getScrollBarThickness(), maxHeight);
        viewport->setScrollBarsShown (true, false, true, false);
        viewport->setViewedComponent (content.release(), true);
        content = std::move (viewport);
    }

    currentPopup = &juce::CallOutBox::launchAsynchronously (std::move (content), window.getLocalArea (this, getLocalBounds()), &window);
}

} // namespace orva
