#include "ui/panels/keyboards/CustomKeyboardLookAndFeel.h"

#include "assets/AssetData.h"
#include "base/text/EmbeddedFonts.h"
#include "core/controller/CustomKeyboardState.h"
#include "core/factory/ValueText.h"

namespace orva
{

static juce::Image getKeyPicture (const EmbeddedFile& file)
{
    return juce::ImageCache::getFromMemory (file.data, (int) file.size);
}

static void fillDownwards (juce::Graphics& g, juce::uint32 topColour, float top, juce::uint32 bottomColour, float bottom)
{
    g.setGradientFill ({ juce::Colour (topColour), 0.0f, top, juce::Colour (bottomColour), 0.0f, bottom, false });
}

CustomKeyboardLookAndFeel::CustomKeyboardLookAndFeel()
    : blackKeyDown (getKeyPicture (assets::blackKeyDown_png)), blackKeyUp (getKeyPicture (assets::blackKeyUp_png)),
      whiteKeyDown (getKeyPicture (assets::whiteKeyDown_png)), whiteKeyUp (getKeyPicture (assets::whiteKeyUp_png))
{
}

void CustomKeyboardLookAndFeel::drawKeyboardBackground (juce::Graphics& g, int width, int height)
{
    if (useFlatStyle)
        return;

    const auto drawShadow = [&] (int x, float from, float to)
    {
        g.setGradientFill ({ juce::Colour (0x7d000000), from, 80.0f, juce::Colour (0x00008000), to, 80.0f, false });
        g.fillRect (x, 0, 16, height);
    };

    drawShadow (0, 0.0f, 5.0f);
    drawShadow (width - 16, (float) width, (float) width - 5.0f);
}

//==============================================================================
void CustomKeyboardLookAndFeel::drawWhiteNote (const CustomKeyboardState& state, int noteNumber, juce::Graphics& g, juce::Rectangle<int> area, bool isDown, bool isOver)
{
    const auto keyColour = state.getColourForKey (noteNumber);

    if (useVectorGraphics && useFlatStyle)
    {
        const auto height = juce::jmax (0, area.getHeight() - 2), gap = juce::jmin (4, height);
        const juce::Rectangle<int> key (area.getX() + 2, area.getY() + 1 + gap, juce::jmax (0, area.getWidth() - 4), height - gap);
        drawFlatNote (g, key.toFloat(), 0.05f * (float) area.getWidth(), flatWhiteColour, isDown);
    }
    else if (useVectorGraphics)
    {
        drawWhiteVector (g, area.toFloat(), keyColour, isDown, isOver);
    }
    else
    {
        drawWhitePicture (g, area, keyColour, noteNumber % 12 == 0 ? getNoteName (noteNumber) : juce::String(), isDown, isOver);
    }
}

void CustomKeyboardLookAndFeel::drawBlackNote (const CustomKeyboardState& state, int noteNumber, juce::Graphics& g, juce::Rectangle<int> area, bool isDown, bool isOver)
{
    const auto keyColour = state.getColourForKey (noteNumber);

    if (useVectorGraphics && useFlatStyle)
    {
        drawFlatNote (g, area.reduced (1).toFloat(), 0.09f * (float) area.getWidth(), flatBlackColour, isDown);
    }
    else if (useVectorGraphics)
    {
        drawBlackVector (g, area.toFloat(), keyColour, isDown, isOver);
    }
    else
    {
        constexpr int offsets[] { 0, 2, 0, 0, 0, 0, 4, 0, 2, 0, -1, 0 };      // as on a real keyboard, where they don't stand in the middle
        drawBlackPicture (g, area.translated (offsets[noteNumber % 12], 0).withTrimmedBottom (4), keyColour, isDown, isOver);
    }
}

//==============================================================================
void CustomKeyboardLookAndFeel::drawFlatNote (juce::Graphics& g, juce::Rectangle<float> key, float corner, juce::Colour colour, bool isDown) const
{
    const auto cornerSize = (float) juce::roundToInt (corner);

    g.setColour (colour);
    g.fillRoundedRectangle (key, cornerSize);
    g.setColour (highlightColour);
    g.drawRoundedRectangle (key, cornerSize, 1.0f);

    if (isDown)
    {
        g.setColour (pressedColour);
        g.fillRoundedRectangle (key, cornerSize);
    }
}

void CustomKeyboardLookAndFeel::drawWhiteVector (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour keyColour, bool isDown, bool isOver) const
{
    // A released key is shorter. Its upper corners lie above the keyboard, so that only the lower ones look round.
    const auto length = isDown ? area.getHeight() : area.getHeight() - std::floor (area.getHeight() / 10.0f);
    const auto corner = 0.1f * area.getWidth();
    const auto key = area.withHeight (length).withTop (area.getY() - corner).reduced (1.0f, 0.0f);

    fillDownwards (g, 0xffeeeeee, 0.0f, isDown ? 0xffaaaaaa : 0xffcccccc, area.getY() + length);
    g.fillRoundedRectangle (key, corner);

    if (isOver)
    {
        g.setColour (highlightColour);
        g.fillRoundedRectangle (key, corner);
    }

    fillDownwards (g, 0x33000000, 0.0f, 0x00000000, 8.0f);
    g.fillRect (area.withHeight (8.0f));
    g.setColour (juce::Colour (0xff646464));
    g.drawLine ({ area.getTopLeft(), area.getTopRight() }, 2.0f);

    if (! keyColour.isTransparent())
    {
        g.setColour (keyColour);
        g.fillRoundedRectangle (key, corner);
    }
}

void CustomKeyboardLookAndFeel::drawBlackVector (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour keyColour, bool isDown, bool isOver) const
{
    const auto corner = 0.1f * area.getWidth(), side = 0.22f * area.getWidth();
    const auto inset = isDown ? 0.05f : 0.18f * area.getHeight();
    const auto body = area.withHeight (0.9f * (area.getHeight() - corner)).translated (0.0f, -corner);

    g.setColour (juce::Colour (0xff333333));
    g.fillRoundedRectangle (body, corner);

    fillDownwards (g, 0xff333333, 0.0f, isDown ? 0xff333333 : 0xff505050, area.getHeight());
    g.fillRect (body.reduced (side, inset));

    if (isOver)
    {
        g.setColour (highlightColour);
        g.fillRoundedRectangle (body, corner);
    }

    juce::Path front;
    front.addQuadrilateral (body.getX(), body.getBottom(), body.getX() + side, body.getBottom() - inset,
                            body.getRight() - side, body.getBottom() - inset, body.getRight(), body.getBottom());
    fillDownwards (g, 0x36ffffff, body.getBottom() - inset, 0x00ffffff, body.getBottom());
    g.fillPath (front);

    if (! keyColour.isTransparent())
    {
        g.setColour (keyColour);
        g.fillRoundedRectangle (body, corner);
    }
}

void CustomKeyboardLookAndFeel::drawWhitePicture (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour keyColour, const juce::String& label, bool isDown, bool isOver) const
{
    g.setOpacity (1.0f);
    g.drawImage (isDown ? whiteKeyDown : whiteKeyUp, area.toFloat());

    if (! isDown)
    {
        g.setColour (juce::Colour (0x33808080));
        g.fillRect (area);
    }

    g.setColour (juce::Colour (0x7f000000));
    g.setFont (EmbeddedFonts::getMonospacedFont (9.0f));
    g.drawText (label, area.withTrimmedBottom (3), juce::Justification::centredBottom);

    if (isOver)
    {
        g.setColour (findColour (juce::MidiKeyboardComponent::mouseOverKeyOverlayColourId));
        g.fillRect (area);
    }

    g.setColour (keyColour);
    g.fillRect (area);
}

void CustomKeyboardLookAndFeel::drawBlackPicture (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour keyColour, bool isDown, bool isOver) const
{
    g.setOpacity (1.0f);
    g.drawImage (isDown ? blackKeyDown : blackKeyUp, area.toFloat());

    if (isOver)
    {
        g.setColour (juce::Colour (0x19ff0000));
        g.fillRect (area.withTrimmedRight (2));
    }

    g.setColour (keyColour);
    g.fillRect (area.withTrimmedRight (2));
}

} // namespace orva
