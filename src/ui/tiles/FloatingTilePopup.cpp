#include "ui/tiles/FloatingTilePopup.h"

#include "assets/AssetData.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

namespace
{
    constexpr int sideMargins = 24, verticalMargins = 36, titleSpace = 20, closeButtonSize = 24, distanceAbove = 30;
}

/** Also hears when a parent of the component moves or hides. */
class FloatingTilePopup::PlaceWatcher : public juce::ComponentMovementWatcher
{
public:
    PlaceWatcher (FloatingTilePopup& p, juce::Component& c) : juce::ComponentMovementWatcher (&c), popup (p) {}

    using juce::ComponentMovementWatcher::componentMovedOrResized;
    using juce::ComponentMovementWatcher::componentVisibilityChanged;

    void componentMovedOrResized (bool, bool) override      { popup.updatePosition(); }
    void componentPeerChanged() override                    {}

    /** Later, since JUCE goes on using this. */
    void componentVisibilityChanged() override
    {
        if (! getComponent()->isShowing())
            juce::MessageManager::callAsync ([closing = SafePointer (&popup)]
            {
                if (closing != nullptr)
                    closing->close();
            });
    }

    void componentBeingDeleted (juce::Component& component) override
    {
        const auto isLast = &component == getComponent();
        juce::ComponentMovementWatcher::componentBeingDeleted (component);

        if (isLast)
            popup.close();
    }

private:
    FloatingTilePopup& popup;
};

FloatingTilePopup::FloatingTilePopup (std::unique_ptr<juce::Component> c, juce::Component* attachedTo, juce::Point<int> positionInIt)
    : content (std::move (c)), attachedComponent (attachedTo), position (positionInIt)
{
    setColour (fillColourId, juce::Colours::black.withAlpha ((juce::uint8) 0xf5));
    setColour (outlineColourId, juce::Colours::white.withAlpha ((juce::uint8) 0x99));

    if (auto* tile = dynamic_cast<FloatingTile*> (content.get()))
    {
        // A panel without a ground of its own still needs one to be read on.
        setColour (fillColourId, findColour (fillColourId).overlaidWith (tile->getContent()->findPanelColour (PanelColourId::bgColour)));
        setColour (outlineColourId, tile->getContent()->findPanelColour (PanelColourId::itemColour3));
    }

    const auto cross = juce::ImageCache::getFromMemory (assets::closeButton_png.data, (int) assets::closeButton_png.size);
    closeButton.setImages (false, true, true, cross, 1.0f, {}, cross, 1.0f, juce::Colours::white.withAlpha ((juce::uint8) 0x0c),
                           cross, 1.0f, juce::Colours::white.withAlpha ((juce::uint8) 0x19));
    closeButton.onClick = [this] { close(); };

    setWantsKeyboardFocus (true);       // for Escape
    addAndMakeVisible (*content);
    addAndMakeVisible (closeButton);
    content->addComponentListener (this);

    if (attachedTo != nullptr)
        placeWatcher = std::make_unique<PlaceWatcher> (*this, *attachedTo);

    adoptContentSize();
}

FloatingTilePopup::~FloatingTilePopup()
{
    content->removeComponentListener (this);
}

/** Deletes this. */
void FloatingTilePopup::close()
{
    attachedComponent = nullptr;
    updatePosition();
}

bool FloatingTilePopup::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::escapeKey)
        return false;

    close();
    return true;
}

bool FloatingTilePopup::hasTitle() const
{
    return content->getName().containsNonWhitespaceChars();
}

void FloatingTilePopup::adoptContentSize()
{
    setSize (content->getWidth() + sideMargins, content->getHeight() + verticalMargins + (hasTitle() ? titleSpace : 0));
}

//==============================================================================
void FloatingTilePopup::updatePosition()
{
    auto* root = findParentComponentOfClass<FloatingTile>();

    if (root == nullptr)
        return;

    if (attachedComponent == nullptr)
        return root->closePopup (*this);

    const auto tip = root->getLocalPoint (attachedComponent, position);
    const auto halfWidth = getWidth() / 2;
    const auto x = juce::jmax (0, halfWidth < root->getWidth() - tip.x ? tip.x - halfWidth : root->getWidth() - getWidth());
    auto y = tip.y;

    arrowX = tip.x - x;
    arrowAtBottom = getHeight() >= root->getHeight() - tip.y;

    if (arrowAtBottom)
    {
        y = tip.y - getHeight() - distanceAbove;

        if (y <= 0)
        {
            arrowX = -1;
            y = 0;
        }
    }

    setTopLeftPosition (x, y);
    resized();
    repaint();
}

void FloatingTilePopup::componentMovedOrResized (juce::Component&, bool, bool wasResized)
{
    if (wasResized)
    {
        adoptContentSize();
        updatePosition();
    }
}

//==============================================================================
void FloatingTilePopup::resized()
{
    closeButton.setBounds (getWidth() - closeButtonSize, 0, closeButtonSize, closeButtonSize);
    content->setTopLeftPosition (6, hasTitle() ? 18 + titleSpace : 18);
}

juce::Path FloatingTilePopup::createOutline() const
{
    constexpr auto radius = 5.0f, pi = juce::MathConstants<float>::pi;
    const auto right = (float) getWidth() - 12.0f, bottom = (float) getHeight() - 12.0f, tip = (float) arrowX;

    juce::Path path;
    path.startNewSubPath (6.0f, 12.0f);

    if (! arrowAtBottom)
    {
        path.lineTo (tip - 12.0f, 12.0f);
        path.lineTo (tip, 0.0f);
        path.lineTo (tip + 12.0f, 12.0f);
    }

    path.lineTo (right - radius, 12.0f);
    path.addCentredArc (right - radius, 12.0f + radius, radius, radius, 0.0f, 0.0f, pi * 0.5f);
    path.lineTo (right, bottom - radius);
    path.addCentredArc (right - radius, bottom - radius, radius, radius, 0.0f, pi * 0.5f, pi);

    if (arrowAtBottom)
    {
        path.lineTo (tip + 12.0f, bottom);
        path.lineTo (tip, bottom + 11.0f);
        path.lineTo (tip - 12.0f, bottom);
    }

    path.lineTo (6.0f, bottom);
    path.addCentredArc (6.0f, bottom - radius, radius, radius, 0.0f, pi, pi * 1.5f);
    path.lineTo (1.0f, 12.0f + radius);
    path.addCentredArc (6.0f, 12.0f + radius, radius, radius, 0.0f, pi * 1.5f, pi * 2.0f);
    path.closeSubPath();
    return path;
}

void FloatingTilePopup::paint (juce::Graphics& g)
{
    g.setColour (findColour (fillColourId));

    if (arrowX < 1)
    {
        const juce::Rectangle<float> body (0.0f, 12.0f, (float) getWidth() - 12.0f, (float) getHeight() - 24.0f);
        g.fillRoundedRectangle (body, 5.0f);
        g.setColour (juce::Colours::white.withAlpha ((juce::uint8) 0x99));
        g.drawRoundedRectangle (body.reduced (1.0f), 5.0f, 2.0f);
    }
    else
    {
        const auto outline = createOutline();
        g.fillPath (outline);
        g.setColour (findColour (outlineColourId));
        g.strokePath (outline, juce::PathStrokeType (2.0f));
    }

    if (hasTitle())
    {
        g.setColour (juce::Colours::white);
        g.setFont (EmbeddedFonts::getBoldFont (14.0f));
        g.drawText (content->getName(), 0, 15, getWidth(), titleSpace, juce::Justification::centred, false);
    }
}

} // namespace orva
