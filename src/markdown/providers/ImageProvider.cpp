#include "markdown/providers/ImageProvider.h"
#include "base/pools/SafeDecoding.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

juce::Image MarkdownParser::ImageProvider::getImage (const MarkdownLink&, float width)
{
    if (width < 1.0f)
        return {};

    if (emptyBox.getWidth() == (int) width)
        return emptyBox;

    emptyBox = juce::Image (juce::Image::ARGB, (int) width, 40, true);
    juce::Graphics g (emptyBox);
    g.fillAll (juce::Colours::grey);
    g.setColour (juce::Colours::black);
    g.drawRect (emptyBox.getBounds());
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText ("Empty", emptyBox.getBounds(), juce::Justification::centred);
    return emptyBox;
}

double MarkdownParser::ImageProvider::parseSize (const juce::String& text)
{
    if (text.containsChar ('%'))
        return text.upToFirstOccurrenceOf ("%", false, false).getDoubleValue() / -100.0;

    return text.upToFirstOccurrenceOf ("px", false, false).getDoubleValue();
}

float MarkdownParser::ImageProvider::getWidth (const MarkdownLink& link, float pageWidth)
{
    if (link.getExtraData().isEmpty())
        return pageWidth;

    const auto size = parseSize (link.getExtraData());
    return juce::jmin (pageWidth, (float) (size > 0.0 ? size : -size * pageWidth));
}

juce::Image MarkdownParser::ImageProvider::fit (const juce::Image& image, float width)
{
    if (width <= 0.0f || image.isNull() || image.getWidth() < (int) width)
        return width <= 0.0f ? juce::Image() : image;

    const auto height = (int) ((float) image.getHeight() * width / (float) image.getWidth());
    return image.rescaled (juce::jmax (10, (int) width), juce::jmax (10, height), juce::Graphics::highResamplingQuality);
}

juce::Image MarkdownParser::ImageProvider::drawSvg (const juce::String& svg, float width)
{
    const auto drawable = SafeDecoding::readDrawing (svg);
    const auto bounds = drawable != nullptr ? drawable->getDrawableBounds() : juce::Rectangle<float>();

    if (bounds.isEmpty() || width <= 0.0f)
        return {};

    static constexpr auto maxHeight = 10000.0f;     // a page may name any file
    const auto area = juce::Rectangle<float> (juce::jmax (10.0f, width), 0.0f)
                          .withHeight (juce::jlimit (1.0f, maxHeight, juce::jmax (10.0f, width) * bounds.getHeight() / bounds.getWidth()));

    juce::Image image (juce::Image::ARGB, (int) area.getWidth(), (int) area.getHeight(), true);
    juce::Graphics g (image);
    drawable->drawWithin (g, area, juce::RectanglePlacement::centred, 1.0f);
    return image;
}

} // namespace orva
