/*  draw_pictures TARGET_FOLDER

    Draws the framework's own pictures. A picture with several frames is a strip, the frames one below the other.
*/

#include <juce_graphics/juce_graphics.h>

#include <png.h>

#include <iostream>
#include <map>
#include <vector>

namespace orva
{

namespace
{

using juce::Colour;
using juce::Graphics;
using juce::Path;
using juce::Rectangle;

constexpr float pi = juce::MathConstants<float>::pi;

void strokePath (Graphics& g, const Path& path, float thickness)
{
    g.strokePath (path, { thickness, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
}

//==============================================================================
/** Pointer and value arcs turn from seven to five o'clock. */
constexpr float firstAngle = pi * -5.0f / 6.0f, lastAngle = pi * 5.0f / 6.0f;
constexpr float arcRadius = 39.5f;

/** A little above the middle of its frame of 96 x 96, whose last rows the usual size of a slider cuts off. */
constexpr juce::Point<float> knobCentre (48.0f, 45.0f);

float getAngle (float position)         { return firstAngle + position * (lastAngle - firstAngle); }

void strokeArc (Graphics& g, float from, float to, float thickness)
{
    Path arc;
    arc.addCentredArc (knobCentre.x, knobCentre.y, arcRadius, arcRadius, 0.0f, from, to, true);
    strokePath (g, arc, thickness);
}

void drawKnob (Graphics& g, float position)
{
    const auto body = Rectangle<float> (64.0f, 64.0f).withCentre (knobCentre);

    // The socket hides what lies behind the knob; the empty ring runs in it.
    g.setColour (Colour (0xff1a1a1a));
    g.fillEllipse (Rectangle<float> (88.0f, 88.0f).withCentre (knobCentre));
    g.setColour (Colour (0xff3a3a3a));
    strokeArc (g, firstAngle, lastAngle, 5.0f);

    // A rim that catches the light from above, and the face.
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillEllipse (body.translated (0.0f, 2.5f));
    g.setGradientFill ({ Colour (0xff8a8a8a), 0.0f, body.getY(), Colour (0xff2c2c2c), 0.0f, body.getBottom(), false });
    g.fillEllipse (body);
    g.setGradientFill ({ Colour (0xff565656), 0.0f, body.getY(), Colour (0xff303030), 0.0f, body.getBottom(), false });
    g.fillEllipse (body.reduced (2.0f));

    const auto angle = getAngle (position);
    g.setColour (Colour (0xfff0f0f0));
    g.drawLine ({ knobCentre.getPointOnCircumference (15.0f, angle), knobCentre.getPointOnCircumference (27.0f, angle) }, 4.5f);
}

void drawRing (Graphics& g, float position)
{
    g.setColour (Colour (0xff9cb8c4));
    strokeArc (g, firstAngle, getAngle (position) + 0.02f, 5.0f);
}

void drawLed (Graphics& g, float isOn)
{
    const auto body = Rectangle<float> (32.0f, 32.0f).reduced (5.0f);
    const auto colour = isOn > 0.5f ? Colour (0xff9fe8f0) : Colour (0xff3a3a3a);

    if (isOn > 0.5f)
    {
        g.setGradientFill ({ colour.withAlpha (0.6f), 16.0f, 16.0f, colour.withAlpha (0.0f), 16.0f, 0.5f, true });
        g.fillEllipse (0.0f, 0.0f, 32.0f, 32.0f);
    }

    g.setColour (Colour (0xff1a1a1a));
    g.fillEllipse (body);
    g.setGradientFill ({ colour.brighter (0.4f), 16.0f, 8.0f, colour, 16.0f, 24.0f, false });
    g.fillEllipse (body.reduced (2.0f));
}

//==============================================================================
void drawBox (Graphics& g, float)
{
    g.setColour (Colour (0xffc8c8c8));
    g.drawRect (Rectangle<float> (36.0f, 36.0f).reduced (4.0f), 2.0f);
}

void drawTickedBox (Graphics& g, float)
{
    drawBox (g, 0.0f);

    Path tick;
    tick.startNewSubPath (10.0f, 19.0f);
    tick.lineTo (16.0f, 25.0f);
    tick.lineTo (26.0f, 11.0f);
    g.setColour (juce::Colours::white);
    strokePath (g, tick, 4.0f);
}

void drawCross (Graphics& g, Rectangle<float> area, float thickness)
{
    g.drawLine ({ area.getTopLeft(), area.getBottomRight() }, thickness);
    g.drawLine ({ area.getTopRight(), area.getBottomLeft() }, thickness);
}

void drawCloseButton (Graphics& g, float)
{
    const auto area = Rectangle<float> (48.0f, 48.0f).reduced (3.0f);
    g.setColour (Colour (0xff222222));
    g.fillEllipse (area);
    g.setColour (Colour (0xffdddddd));
    g.drawEllipse (area, 2.0f);
    drawCross (g, area.reduced (13.0f), 4.0f);
}

//==============================================================================
/** The icons of message windows: a white sign on a coloured shape, 74 x 82. */
constexpr float iconX = 37.0f, iconY = 41.0f;

void fillIconCircle (Graphics& g, Colour colour)
{
    g.setGradientFill ({ colour.brighter (0.25f), iconX, 8.0f, colour.darker (0.25f), iconX, 74.0f, false });
    g.fillEllipse (Rectangle<float> (62.0f, 62.0f).withCentre ({ iconX, iconY }));
    g.setColour (juce::Colours::white);
}

void drawInformation (Graphics& g, float)
{
    fillIconCircle (g, Colour (0xff4a7f96));
    g.fillEllipse (iconX - 4.0f, 22.0f, 8.0f, 8.0f);
    g.fillRoundedRectangle (iconX - 3.5f, 34.0f, 7.0f, 26.0f, 3.0f);
}

void drawWarning (Graphics& g, float)
{
    Path triangle;
    triangle.addTriangle (iconX, 12.0f, 68.0f, 66.0f, 6.0f, 66.0f);
    g.setColour (Colour (0xffc8912f));
    g.fillPath (triangle.createPathWithRoundedCorners (8.0f));
    g.setColour (juce::Colours::white);
    g.fillRoundedRectangle (iconX - 3.5f, 30.0f, 7.0f, 19.0f, 3.0f);
    g.fillEllipse (iconX - 4.0f, 53.0f, 8.0f, 8.0f);
}

void drawQuestion (Graphics& g, float)
{
    fillIconCircle (g, Colour (0xff6a6f8f));

    Path sign;
    sign.addCentredArc (iconX, 33.0f, 9.5f, 9.5f, 0.0f, pi * -0.55f, pi * 0.72f, true);
    sign.quadraticTo (iconX, 42.5f, iconX, 49.0f);
    strokePath (g, sign, 6.0f);
    g.fillEllipse (iconX - 4.0f, 55.0f, 8.0f, 8.0f);
}

void drawError (Graphics& g, float)
{
    fillIconCircle (g, Colour (0xffa03a3a));
    drawCross (g, Rectangle<float> (22.0f, 22.0f).withCentre ({ iconX, iconY }), 7.0f);
}

//==============================================================================
template <int width, int height, bool isBlack, bool isDown>
void drawKey (Graphics& g, float)
{
    auto area = Rectangle<float> (width, height);
    const auto top = isBlack ? Colour (0xff404040) : Colour (0xfff2f0ea), bottom = isBlack ? Colour (0xff101010) : Colour (0xffffffff);

    g.setGradientFill ({ isDown ? bottom.darker (0.18f) : top, 0.0f, 0.0f, isDown ? top.darker (0.18f) : bottom, 0.0f, area.getBottom(), false });
    g.fillRoundedRectangle (area.withTop (-4.0f), 3.0f);

    // The front edge, which disappears when the key goes down.
    const auto edge = area.removeFromBottom (isDown ? 3.0f : isBlack ? 9.0f : 6.0f);
    g.setColour (juce::Colours::black.withAlpha (isBlack ? 0.6f : 0.15f));
    g.fillRoundedRectangle (edge, 3.0f);
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.drawRoundedRectangle (Rectangle<float> (width, height).withTop (-4.0f).reduced (0.5f), 3.0f, 1.0f);
}

struct Picture
{
    const char* name;
    int width, height, numFrames;
    void (*draw) (Graphics&, float position);
};

constexpr Picture pictures[]
{
    { "knobStrip",          96,  96,  128, drawKnob },
    { "ringStrip",          96,  96,  128, drawRing },
    { "toggleStrip",        32,  32,  2,   drawLed },
    { "emptyBox",           36,  36,  1,   drawBox },
    { "tickedBox",          36,  36,  1,   drawTickedBox },
    { "closeButton",        48,  48,  1,   drawCloseButton },
    { "messageInformation", 74,  82,  1,   drawInformation },
    { "messageWarning",     74,  82,  1,   drawWarning },
    { "messageQuestion",    74,  82,  1,   drawQuestion },
    { "messageError",       74,  82,  1,   drawError },
    { "blackKeyDown",       19,  92,  1,   drawKey<19, 92, true, true> },
    { "blackKeyUp",         20,  92,  1,   drawKey<20, 92, true, false> },
    { "whiteKeyDown",       27,  150, 1,   drawKey<27, 150, false, true> },
    { "whiteKeyUp",         27,  151, 1,   drawKey<27, 151, false, false> }
};

} // namespace

/** PNG with a palette, which makes strips a tenth as large. Colours lose precision until they fit into it. */
static juce::MemoryBlock encode (const juce::Image& image)
{
    std::map<juce::uint32, png_byte> palette;
    std::vector<png_byte> pixels, colours;

    for (juce::uint32 step = 1; colours.empty() || palette.size() > 256; step *= 2)
    {
        palette.clear();
        pixels.clear();
        colours.clear();

        for (int y = 0; y < image.getHeight(); ++y)
        {
            for (int x = 0; x < image.getWidth(); ++x)
            {
                const auto pixel = image.getPixelAt (x, y);
                const auto reduce = [step] (juce::uint8 value) { return (png_byte) (value == 255 ? 255 : value / step * step); };
                const png_byte rgba[] { reduce (pixel.getRed()), reduce (pixel.getGreen()), reduce (pixel.getBlue()), reduce (pixel.getAlpha()) };

                const auto [entry, isNew] = palette.try_emplace (juce::ByteOrder::littleEndianInt (rgba), (png_byte) palette.size());
                pixels.push_back (entry->second);

                if (isNew)
                    colours.insert (colours.end(), std::begin (rgba), std::end (rgba));
            }
        }
    }

    png_image description {};
    description.version = PNG_IMAGE_VERSION;
    description.width = (png_uint_32) image.getWidth();
    description.height = (png_uint_32) image.getHeight();
    description.format = PNG_FORMAT_RGBA_COLORMAP;
    description.colormap_entries = (png_uint_32) palette.size();

    png_alloc_size_t size = 0;
    png_image_write_to_memory (&description, nullptr, &size, 0, pixels.data(), 0, colours.data());
    juce::MemoryBlock png (size);

    if (size == 0 || ! png_image_write_to_memory (&description, png.getData(), &size, 0, pixels.data(), 0, colours.data()))
        throw std::runtime_error (description.message);

    png.setSize (size);
    return png;
}

static void drawPicture (const Picture& picture, const juce::File& folder)
{
    juce::Image strip (juce::Image::ARGB, picture.width, picture.height * picture.numFrames, true, juce::SoftwareImageType());

    for (int i = 0; i < picture.numFrames; ++i)
    {
        auto frame = strip.getClippedImage ({ 0, i * picture.height, picture.width, picture.height });
        Graphics g (frame);
        picture.draw (g, picture.numFrames > 1 ? (float) i / (float) (picture.numFrames - 1) : 0.0f);
    }

    const auto png = encode (strip);
    const auto file = folder.getChildFile (juce::String (picture.name) + ".png");

    if (! file.replaceWithData (png.getData(), png.getSize()))
        throw std::runtime_error ("Can't write " + file.getFullPathName().toStdString());
}

} // namespace orva

int main (int argc, char** argv)
try
{
    if (argc != 2)
        throw std::runtime_error ("usage: draw_pictures TARGET_FOLDER");

    for (const auto& picture : orva::pictures)
        orva::drawPicture (picture, juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (argv[1])));

    return 0;
}
catch (const std::exception& error)
{
    std::cerr << "draw_pictures: " << error.what() << "\n";
    return 1;
}
