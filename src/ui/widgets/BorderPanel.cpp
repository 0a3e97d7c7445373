#include "ui/widgets/BorderPanel.h"

#include "assets/AssetData.h"

namespace orva
{

BorderPanel::BorderPanel (DrawActions::Handler* h) : handler (h)
{
    const auto cross = juce::ImageCache::getFromMemory (assets::closeButton_png.data, (int) assets::closeButton_png.size);
    closeButton.setImages (false, true, true, cross, 1.0f, {}, cross, 1.0f, juce::Colours::white.withAlpha ((juce::uint8) 0x0c),
                           cross, 1.0f, juce::Colours::white.withAlpha ((juce::uint8) 0x19));
    closeButton.onClick = [this]
    {
        if (onClose != nullptr)
            onClose();
    };
    addChildComponent (closeButton);

    if (h != nullptr)
        h->addListener (this);
}

BorderPanel::~BorderPanel()
{
    if (handler != nullptr)
        handler->removeListener (this);
}

void BorderPanel::setStyle (const Style& newStyle)
{
    style = newStyle;
    repaint();
}

void BorderPanel::setUsesPaintRoutine (bool shouldUse)
{
    usesPaintRoutine = shouldUse;
    updateCaching();
    repaint();
}

void BorderPanel::setIsOpaque (bool shouldBeOpaque)
{
    setOpaque (shouldBeOpaque);
    updateCaching();
}

void BorderPanel::updateCaching()
{
    constexpr int largestArea = 1920 * 1200;
    setBufferedToImage (isOpaque() && usesPaintRoutine && getWidth() * getHeight() <= largestArea);
}

void BorderPanel::setIsPopupPanel (bool isPopup)
{
    isPopupPanel = isPopup;
    resized();
    repaint();
}

void BorderPanel::setAnimation (RLottieAnimation::Ptr newAnimation)
{
    animation = std::move (newAnimation);
    resized();
    repaint();
}

void BorderPanel::resized()
{
    MouseCallbackComponent::resized();
    updateCaching();
    closeButton.setVisible (isPopupPanel);
    closeButton.setBounds (getWidth() - 24, 0, 24, 24);

    if (animation != nullptr)
    {
        animation->setScaleFactor (2.0f);
        animation->setSize (getWidth(), getHeight());
    }
}

//==============================================================================
void BorderPanel::paint (juce::Graphics& g)
{
    // Nobody else clears what an opaque component leaves out: an animation would leave its last frames there.
    if (isOpaque())
        g.fillAll (juce::Colours::black);

    if (animation != nullptr)
        animation->render (g);
    else if (usesPaintRoutine)
        playActions (g);
    else
        drawBox (g);
}

void BorderPanel::drawBox (juce::Graphics& g)
{
    auto box = getLocalBounds().toFloat().reduced (style.borderSize * 0.5f);

    if (isPopupPanel)
        box = box.reduced (12.0f);

    if (box.getX() < 0.0f || box.isEmpty())
        return;

    g.setGradientFill ({ style.itemColour, 0.0f, 0.0f, style.itemColour2, 0.0f, (float) getHeight(), false });
    g.fillRoundedRectangle (box, style.borderRadius);
    g.setColour (style.textColour);
    g.drawRoundedRectangle (box, style.borderRadius, style.borderSize);
}

void BorderPanel::playActions (juce::Graphics& g)
{
    if (onPaint != nullptr)
        onPaint();

    if (handler == nullptr)
        return;

    for (const auto& action : handler->getActions())
    {
        if (action->wantsOwnImage())
            drawLayer (g, *action);
        else
            action->draw (g);
    }
}

/** The parent, and what lies in it below this component. */
static juce::Image paintBackground (const juce::Component& front, float scale, int width, int height)
{
    auto* parent = front.getParentComponent();

    if (parent == nullptr)
        return {};

    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);
    g.addTransform (juce::AffineTransform::scale (scale));
    g.setOrigin (-front.getPosition());
    parent->paint (g);

    for (auto* child : parent->getChildren())
    {
        if (child == &front)
            break;

        const juce::Graphics::ScopedSaveState saved (g);
        g.addTransform (child->getTransform());

        if (! child->isVisible() || ! g.reduceClipRegion (child->getBounds()))
            continue;

        g.setOrigin (child->getPosition());

        if (auto* picture = child->getCachedComponentImage())
            picture->paint (g);
        else
            child->paintEntireComponent (g, false);
    }

    return image;
}

void BorderPanel::drawLayer (juce::Graphics& g, DrawActions::ActionBase& layer)
{
    // As fine as the screen, whatever the interface's zoom.
    const auto scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const auto width = juce::roundToInt ((float) getWidth() * scale), height = juce::roundToInt ((float) getHeight() * scale);

    if (width <= 0 || height <= 0)
        return;

    const auto background = layer.wantsParentSnapshot() ? paintBackground (*this, scale, width, height) : juce::Image();
    const auto [image, position] = layerPictures->get (layer, scale, width, height, background);

    if (image.isValid())
        g.drawImageTransformed (image, juce::AffineTransform::translation (position).scaled (1.0f / scale));
}

} // namespace orva
