#include "ui/widgets/ImageComponentWithMouseCallback.h"

namespace orva
{

void ImageComponentWithMouseCallback::paint (juce::Graphics& g)
{
    if (image.isNull() || getWidth() == 0)
        return;

    const auto numRows = (int) (image.getWidth() * (double) getHeight() / getWidth());
    g.setOpacity (juce::jlimit (0.0f, 1.0f, alpha));
    g.drawImage (image, 0, 0, getWidth(), getHeight(), 0, juce::roundToInt (offset * scale), image.getWidth(), numRows);
}

} // namespace orva
