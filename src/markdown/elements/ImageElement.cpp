#include "markdown/elements/ImageElement.h"
#include "markdown/layout/MarkdownHtml.h"

namespace orva
{

static constexpr auto gifPlayerSpace = 50;

/** Only draws the sign of a film: the picture below it stands still. */
class MarkdownParser::ImageElement::GifPlayer : public juce::Component
{
public:
    GifPlayer()     { setMouseCursor (juce::MouseCursor::PointingHandCursor); }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colours::grey.withAlpha ((juce::uint8) 0x7f));

        const auto circle = juce::Rectangle<int> ((getWidth() - 100) / 2, (getHeight() - 100) / 2, 100, 100).toFloat();
        g.setColour (juce::Colours::black.withAlpha ((juce::uint8) 0x7f));
        g.fillEllipse (circle);

        juce::Path triangle;
        triangle.addTriangle (0.0f, 0.0f, 0.0f, 1.0f, 1.0f, 0.5f);
        triangle.scaleToFit (circle.getX() + 30.0f, circle.getY() + 25.0f, 50.0f, 50.0f, true);
        g.setColour (juce::Colours::white.withAlpha ((juce::uint8) 0x7f));
        g.fillPath (triangle);
    }
};

MarkdownParser::ImageElement::ImageElement (MarkdownParser& parser, const juce::String& name, const MarkdownLink& link)
    : Element (parser, { HyperLink { true, {}, link, {}, {} } })
    , imageName (name)
    , imageURL (link)
    , isGif (link.toString (MarkdownLink::Format::LastPathSegment).endsWith ("gif"))
{
}

float MarkdownParser::ImageElement::layOut (float width)
{
    if (! picture.isValid())
        picture = parent.getPicture (imageURL);

    picture.layOut (width, imageURL.getExtraData());
    return picture.getHeight() > 0 ? (float) (picture.getHeight() + (isGif ? gifPlayerSpace : 0)) : 0.0f;
}

void MarkdownParser::ImageElement::draw (juce::Graphics& g, juce::Rectangle<float> area)
{
    picture.drawAt (g, { (int) area.getX(), (int) area.getY() - getTopMargin() / 2 });
}

juce::Component* MarkdownParser::ImageElement::createComponent (int)
{
    if (! isGif)
        return nullptr;

    if (gifPlayer == nullptr)
        gifPlayer = std::make_unique<GifPlayer>();

    gifPlayer->setSize (juce::jmax (gifPlayerSpace, picture.getWidth()), picture.getHeight() + gifPlayerSpace);
    return gifPlayer.get();
}

juce::String MarkdownParser::ImageElement::generateHtml() const
{
    return markdownHtml::createImageTag (imageURL, "{LINK0}");
}

} // namespace orva
