#include "ui/widgets/VuMeter.h"

namespace orva
{

static constexpr float silence = -100.0f;

VuMeter::VuMeter (Type t)
{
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
    const auto width = (float) getWidth(), height = (float) getHeight(), level = juce::jmin (1.0f, leftLevel);

    if (type == MonoHorizontal)
    {
        const auto length = (width - 4.0f) * level;
        g.setGradientFill ({ led.withMultipliedAlpha (0.5f), 0.0f, 0.0f, led.withMultipliedAlpha (0.2f), 0.0f, height, false });
        g.fillRect (isRightToLeft ? width - length - 2.0f : 2.0f, 2.0f, length, height - 4.0f);
        return;
    }

    const juce::Rectangle<int> bar (2, (int) ((1.0f - level) * height), getWidth() - 4, (int) (level * height));

    if (getWidth() >= 16)
        juce::DropShadow (juce::Colour (0x33ffffff), 5, {}).drawForRectangle (g, bar);

    g.setGradientFill ({ led, 0.0f, 0.0f, led.withMultipliedAlpha (0.5f), 0.0f, height, false });
    g.fillRect (bar);
}

/** Both are strips with a line every three pixels, as far as the level reaches. */
void VuMeter::paintStereo (juce::Graphics& g) const
{
    constexpr int distance = 3;

    const auto led = findColour (ledColour);
    const auto isVertical = type == StereoVertical;
    const auto height = (float) getHeight(), length = (float) (isVertical ? getHeight() : getWidth()), depth = (float) (isVertical ? getWidth() : getHeight());

    const juce::ColourGradient dim (led.withAlpha ((juce::uint8) 0x33), 0.0f, 0.0f, led.withAlpha ((juce::uint8) 0x0c), 0.0f, height, false);
    const juce::ColourGradient bright (led.withAlpha ((juce::uint8) 0xff).withMultipliedBrightness (1.4f), 0.0f, 0.0f,
                                       led.withMultipliedBrightness (0.7f), 0.0f, height, false);

    const auto paintChannel = [&] (float start, float level)
    {
        const auto end = start + depth * 0.5f - 3.0f;
        const auto reach = juce::jlimit (0.0f, 1.0f, (level - silence) / -silence) * length;

        g.setGradientFill (dim);

        if (isVertical)
            g.fillRect (start, 2.0f, end - start, length - 4.0f);
        else
            g.fillRect (2.0f, start, length - 4.0f, end - start);

        g.setGradientFill (bright);

        if (isVertical)
            for (auto y = getHeight() - 4; (float) y > length - reach; y -= distance)
                g.drawHorizontalLine (y, start, end);
        else
            for (auto x = distance; (float) x < reach; x += distance)
                g.drawVerticalLine (x, start, end);
    };

    paintChannel (2.0f, leftLevel);
    paintChannel (depth * 0.5f + 1.0f, rightLevel);
}

} // namespace orva
