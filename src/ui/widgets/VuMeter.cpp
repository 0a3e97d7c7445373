/*
 * Shows one gain as a bar or two levels as rows of lines, lying or standing according to the type.
 * The owner calls setPeak at regular intervals; it turns the gains into stored levels and asks for
 * a repaint only if one of them changed. Painting just reads those levels. Their unit depends on
 * the type, linear for mono and decibels for stereo, which is why setType resets them.
 */
#include "ui/widgets/VuMeter.h"

namespace orva
{

// Floor of the stereo scale: paintStereo maps it to no lines and 0 dB to the full length.
static constexpr float silence = -100.0f;

VuMeter::VuMeter (Type t)
{
    // Holds only as long as the background colour is opaque, since paint covers the area with it.
    setOpaque (true);
    setColour (backgroundColour, juce::Colours::black);
    setColour (ledColour, juce::Colour (0x0090bbb8));
    setColour (outlineColour, juce::Colour());
    setType (t);
}

void VuMeter::setType (Type newType)
{
    type = newType;
    leftLevel = rightLevel = isStereo() ? silence : 0.0f;
    repaint();
}

void VuMeter::setRightToLeft (bool shouldGrowFromRight)
{
    isRightToLeft = shouldGrowFromRight;
    repaint();
}

void VuMeter::setPeak (float left, float right)
{
    constexpr float fallPerCall = 3.0f;

    // A stereo level rises at once but falls by one step per call, so the owner's call rate sets
    // the speed: after 0 dB, a gain of 0 gives -3, -6 and so on, and reaches the floor of -100 at
    // the 34th call. Mono follows the gain directly.
    const auto getLevel = [this] (float gain, float old)
    {
        return isStereo() ? juce::jmax (juce::Decibels::gainToDecibels (gain, silence), old - fallPerCall) : juce::jmax (0.0f, gain);
    };

    const auto newLeft = getLevel (left, leftLevel), newRight = isStereo() ? getLevel (right, rightLevel) : rightLevel;

    if (newLeft == leftLevel && newRight == rightLevel)
        return;

    leftLevel = newLeft;
    rightLevel = newRight;
    repaint();
}

//==============================================================================
void VuMeter::paint (juce::Graphics& g)
{
    g.fillAll (findColour (backgroundColour));
    g.setColour (findColour (outlineColour));
    g.drawRect (getLocalBounds(), 1);

    if (isStereo())
        paintStereo (g);
    else
        paintMono (g);
}

void VuMeter::paintMono (juce::Graphics& g) const
{
    const auto led = findColour (ledColour);
    // Mono gains are stored without an upper limit and capped only here.
    const auto width = (float) getWidth(), height = (float) getHeight(), level = juce::jmin (1.0f, leftLevel);

    if (type == MonoHorizontal)
    {
        const auto length = (width - 4.0f) * level;
        g.setGradientFill ({ led.withMultipliedAlpha (0.5f), 0.0f, 0.0f, led.withMultipliedAlpha (0.2f), 0.0f, height, false });
        g.fillRect (isRightToLeft ? width - length - 2.0f : 2.0f, 2.0f, length, height - 4.0f);
        return;
    }

    // With a height of 100 and a level of 0.25 the bar starts at 75 and is 25 high, so it stands
    // on the bottom edge.
    const juce::Rectangle<int> bar (2, (int) ((1.0f - level) * height), getWidth() - 4, (int) (level * height));

    if (getWidth() >= 16)
        juce::DropShadow (juce::Colour (0x33ffffff), 5, {}).drawForRectangle (g, bar);

    g.setGradientFill ({ led, 0.0f, 0.0f, led.withMultipliedAlpha (0.5f), 0.0f, height, false });
    g.fillRect (bar);
}

/** Both channels are strips with a line every three pixels, as far as the level reaches. */
void VuMeter::paintStereo (juce::Graphics& g) const
{
    constexpr float distance = 3.0f;

    const auto led = findColour (ledColour);
    const auto isVertical = type == StereoVertical;
    const auto height = (float) getHeight(), length = (float) (isVertical ? getHeight() : getWidth()), depth = (float) (isVertical ? getWidth() : getHeight());

    juce::RectangleList<float> strips, lines;

    const auto addChannel = [&] (float start, float level)
    {
        // In a depth of 20 each strip is 7 wide, and the two lie at 2 to 9 and 11 to 18.
        const auto width = depth * 0.5f - 3.0f;
        // A level of -50 dB reaches half the length: of 100 pixels that is 50, for which the loops
        // below add 16 lines.
        const auto reach = juce::jlimit (0.0f, 1.0f, (level - silence) / -silence) * length;

        if (isVertical)
        {
            strips.addWithoutMerging ({ start, 2.0f, width, length - 4.0f });

            for (auto y = length - 4.0f; y > length - reach; y -= distance)
                lines.addWithoutMerging ({ start, y, width, 1.0f });
        }
        else
        {
            strips.addWithoutMerging ({ 2.0f, start, length - 4.0f, width });

            for (auto x = distance; x < reach; x += distance)
                lines.addWithoutMerging ({ x, start, 1.0f, width });
        }
    };

    addChannel (2.0f, leftLevel);
    addChannel (depth * 0.5f + 1.0f, rightLevel);

    // A gradient costs more to set up than to draw.
    const auto fill = [&] (const juce::RectangleList<float>& areas, juce::Colour top, juce::Colour bottom)
    {
        g.setGradientFill ({ top, 0.0f, 0.0f, bottom, 0.0f, height, false });
        g.fillRectList (areas);
    };

    fill (strips, led.withAlpha ((juce::uint8) 0x33), led.withAlpha ((juce::uint8) 0x0c));
    fill (lines, led.withAlpha ((juce::uint8) 0xff).withMultipliedBrightness (1.4f), led.withMultipliedBrightness (0.7f));
}

} // namespace orva
