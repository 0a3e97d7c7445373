#include "ui/dialogs/MessageWithIcon.h"
#include "assets/AssetData.h"

namespace orva
{

static constexpr auto maxTextWidth = 600.0f;

MarkdownStyleData MessageWithIcon::LookAndFeelMethods::getMessageTextStyle()
{
    MarkdownStyleData style;
    style.fontSize = 14.0f;
    style.textColour = juce::Colour (0xccffffff);
    return style;
}

juce::Image MessageWithIcon::LookAndFeelMethods::createIconImage (Icon icon)
{
    const auto load = [] (const EmbeddedFile& file) { return juce::ImageCache::getFromMemory (file.data, (int) file.size); };

    switch (icon)
    {
        case Icon::information:  return load (assets::messageInformation_png);
        case Icon::warning:      return load (assets::messageWarning_png);
        case Icon::question:     return load (assets::messageQuestion_png);
        case Icon::error:        return load (assets::messageError_png);
        case Icon::none:         break;
    }

    return {};
}

void MessageWithIcon::LookAndFeelMethods::drawMessageWithIcon (MessageWithIcon& message, juce::Graphics& g)
{
    auto area = message.getLocalBounds().toFloat();
    g.drawImageAt (message.image, 0, 0);
    area.removeFromLeft ((float) message.image.getWidth());

    // A short text stands beside the middle of the icon.
    const auto textHeight = message.renderer.getHeightForWidth (area.getWidth());
    message.renderer.draw (g, area.withTrimmedTop (juce::jmax (0.0f, (area.getHeight() - textHeight) / 2.0f)));
}

//==============================================================================
MessageWithIcon::MessageWithIcon (Icon icon, juce::LookAndFeel& look, const UserPrompt::Text& message)
{
    auto* methods = dynamic_cast<LookAndFeelMethods*> (&look);
    auto style = defaultLook.getMessageTextStyle();

    if (methods != nullptr)
    {
        style = methods->getMessageTextStyle();
    }
    else if (auto* alertMethods = dynamic_cast<juce::AlertWindow::LookAndFeelMethods*> (&look))
    {
        style.font = alertMethods->getAlertWindowFont();
        style.boldFont = alertMethods->getAlertWindowTitleFont();
        style.useSpecialBoldFont = true;
    }

    image = (methods != nullptr ? methods : &defaultLook)->createIconImage (icon);
    renderer.setStyleData (style);

    if (message.isMarkdown)
        renderer.setNewText (message.text);
    else
        renderer.showPlainText (message.text);

    const auto textWidth = juce::jmin (maxTextWidth, style.getFont().getStringWidthFloat (message.text) + 30.0f);
    const auto textHeight = renderer.getHeightForWidth ((float) (int) textWidth);
    setSize ((int) textWidth + image.getWidth(), juce::jmax ((int) std::ceil (textHeight), image.getHeight()));
}

void MessageWithIcon::paint (juce::Graphics& g)
{
    auto* window = findParentComponentOfClass<juce::AlertWindow>();
    auto* look = window != nullptr ? dynamic_cast<LookAndFeelMethods*> (&window->getLookAndFeel()) : nullptr;
    (look != nullptr ? look : &defaultLook)->drawMessageWithIcon (*this, g);
}

} // namespace orva
