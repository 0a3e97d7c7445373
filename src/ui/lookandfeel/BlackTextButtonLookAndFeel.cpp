#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "assets/AssetData.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

static juce::Image loadBox (const EmbeddedFile& file)
{
    return juce::ImageCache::getFromMemory (file.data, (int) file.size);
}

BlackTextButtonLookAndFeel::BlackTextButtonLookAndFeel()
    : font (EmbeddedFonts::getBoldFont (14.0f)), tickedBoxImage (loadBox (assets::tickedBox_png)), emptyBoxImage (loadBox (assets::emptyBox_png))
{
}

void BlackTextButtonLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool, bool isDown)
{
    const auto area = button.getLocalBounds().toFloat();
    g.setGradientFill ({ juce::Colour (isDown ? 0x66ffffff : 0x33ffffff), 0.0f, 0.0f, juce::Colour (0x19ffffff), 0.0f, area.getHeight(), false });
    g.fillRoundedRectangle (area, 4.0f);
}

void BlackTextButtonLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setColour (textColour);
    g.setFont (font);
    g.drawText (button.getButtonText(), button.getLocalBounds(), juce::Justification::centred, true);
}

void BlackTextButtonLookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool)
{
    const auto width = button.getWidth(), height = button.getHeight();

    // The pictures have twice the size, for sharp displays.
    g.setImageResamplingQuality (juce::Graphics::highResamplingQuality);
    g.drawImage (button.getToggleState() ? tickedBoxImage : emptyBoxImage, { 0.0f, 3.0f, 18.0f, 18.0f });

    g.setColour (textColour);
    g.setFont (font);
    g.drawFittedText (button.getButtonText(), 24, 4, width - 26, height - 8, juce::Justification::centredLeft, 10);
    g.setColour (textColour.withAlpha ((juce::uint8) 0x33));
    g.fillRect (0, height - 1, width, 1);
}

} // namespace orva
