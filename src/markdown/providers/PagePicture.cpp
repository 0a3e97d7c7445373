#include "markdown/providers/PagePicture.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

static constexpr auto smallestSide = 10.0f;

/** Shrinks the picture in steps: in a single one, many of its lines would be left out. */
static juce::Image shrink (juce::Image image, int width, int height)
{
    while (image.getWidth() >= 2 * width && image.getHeight() >= 2 * height)
        image = image.rescaled (image.getWidth() / 2, image.getHeight() / 2, juce::Graphics::highResamplingQuality);

    return image.getWidth() == width && image.getHeight() == height ? image : image.rescaled (width, height, juce::Graphics::highResamplingQuality);
}

PagePicture PagePicture::fromImage (juce::Image source)
{
    if (source.isNull())
        return {};

    const auto naturalWidth = (float) source.getWidth(), naturalHeight = (float) source.getHeight();

    // No page shows more of a photo.
    if (static constexpr auto widest = 2000; source.getWidth() > widest)
        source = shrink (source, widest, juce::jmax (1, (int) (naturalHeight * (float) widest / naturalWidth)));

    PagePicture picture;
    picture.image = source;
    picture.draw = [source] (juce::Graphics& g, juce::Rectangle<float> area) { g.drawImage (source, area); };
    picture.getSize = [=] (float width)
    {
        return naturalWidth < std::floor (width) ? Size (naturalWidth, naturalHeight)
                                                 : Size (juce::jmax (smallestSide, width), juce::jmax (smallestSide, naturalHeight * width / naturalWidth));
    };

    return picture;
}

PagePicture PagePicture::fromDrawing (std::shared_ptr<const juce::Drawable> drawing)
{
    const auto bounds = drawing != nullptr ? drawing->getDrawableBounds() : juce::Rectangle<float>();

    if (bounds.isEmpty())
        return {};

    PagePicture picture;
    picture.getSize = [bounds] (float width)
    {
        static constexpr auto maxHeight = 10000.0f;     // a page may name any file
        const auto usedWidth = juce::jmax (smallestSide, width);
        return Size (usedWidth, juce::jlimit (1.0f, maxHeight, usedWidth * bounds.getHeight() / bounds.getWidth()));
    };

    // The last pixel may be part of it.
    picture.draw = [drawing, getSize = picture.getSize] (juce::Graphics& g, juce::Rectangle<float> area)
    {
        drawing->drawWithin (g, area.withHeight (getSize (area.getWidth()).y), juce::RectanglePlacement::centred, 1.0f);
    };

    return picture;
}

PagePicture PagePicture::fromIcon (const juce::Path& icon, juce::Colour colour)
{
    if (icon.isEmpty())
        return {};

    PagePicture picture;
    picture.getSize = [] (float width) { return Size (juce::jmax (smallestSide, width), juce::jmax (smallestSide, width)); };
    picture.draw = [=] (juce::Graphics& g, juce::Rectangle<float> area)
    {
        g.setColour (colour);
        g.fillPath (icon, icon.getTransformToScaleToFit (area, true));
    };

    return picture;
}

PagePicture PagePicture::createMissing()
{
    PagePicture picture;
    picture.getSize = [] (float width) { return Size (width, 40.0f); };
    picture.draw = [] (juce::Graphics& g, juce::Rectangle<float> area)
    {
        g.setColour (juce::Colours::grey);
        g.fillRect (area);
        g.setColour (juce::Colours::black);
        g.drawRect (area);
        g.setFont (EmbeddedFonts::getBoldFont (0.35f * area.getHeight()));
        g.drawText ("Empty", area, juce::Justification::centred);
    };

    return picture;
}

//==============================================================================
double PagePicture::parseSize (const juce::String& text)
{
    if (text.containsChar ('%'))
        return text.upToFirstOccurrenceOf ("%", false, false).getDoubleValue() / -100.0;

    return text.upToFirstOccurrenceOf ("px", false, false).getDoubleValue();
}

void PagePicture::layOut (float pageWidth, const juce::String& sizeText)
{
    const auto size = sizeText.isNotEmpty() ? parseSize (sizeText) : -1.0;
    const auto limit = juce::jmin (pageWidth, (float) (size > 0.0 ? size : -size * pageWidth));
    const auto shownSize = isValid() && limit >= 1.0f ? getSize (limit).toInt() : juce::Point<int>();

    if (shownSize.x == width && shownSize.y == height)
        return;

    width = shownSize.x;
    height = shownSize.y;
    shown = {};
}

juce::Image PagePicture::createImage (float scale) const
{
    const auto pixelWidth = juce::roundToInt (scale * (float) width), pixelHeight = juce::roundToInt (scale * (float) height);

    if (pixelWidth <= 0 || pixelHeight <= 0)
        return {};

    if (image.isValid())
        return image.getWidth() <= pixelWidth ? image : shrink (image, pixelWidth, pixelHeight);

    juce::Image result (juce::Image::ARGB, pixelWidth, pixelHeight, true);
    juce::Graphics g (result);
    draw (g, result.getBounds().toFloat());
    return result;
}

void PagePicture::drawAt (juce::Graphics& g, juce::Point<int> position) const
{
    if (width <= 0)
        return;

    const auto scale = g.getInternalContext().getPhysicalPixelScaleFactor();

    if (shown.isNull() || scale != shownScale)
    {
        shown = createImage (scale);
        shownScale = scale;
    }

    g.setOpacity (1.0f);
    g.drawImage (shown, juce::Rectangle<int> (position.x, position.y, width, height).toFloat());
}

} // namespace orva
