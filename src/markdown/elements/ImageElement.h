#pragma once

#include "markdown/elements/Element.h"
#include "markdown/providers/PagePicture.h"

namespace orva
{

/** A picture. A GIF has a play sign on it. */
class MarkdownParser::ImageElement : public Element
{
public:
    ImageElement (MarkdownParser&, const juce::String& name, const MarkdownLink&);

    void draw (juce::Graphics&, juce::Rectangle<float> area) override;
    int getTopMargin() const override                               { return 30; }
    juce::Component* createComponent (int maxWidth) override;
    void addImageLinks (juce::Array<MarkdownLink>& links) override  { links.add (imageURL); }
    juce::String getTextForSearch() const override                  { return imageName; }
    juce::String generateHtml() const override;

    const MarkdownLink& getLink() const noexcept                    { return imageURL; }

private:
    class GifPlayer;

    float layOut (float width) override;

    std::unique_ptr<juce::Component> gifPlayer;
    const juce::String imageName;
    const MarkdownLink imageURL;
    const bool isGif;
    PagePicture picture;
};

} // namespace orva
