#include "ui/panels/misc/TooltipBar.h"

#include "base/text/EmbeddedFonts.h"
#include "ui/dialogs/ModalBaseWindow.h"
#include "ui/tiles/TileIcons.h"

namespace orva
{

TooltipBar::TooltipBar() : font (EmbeddedFonts::getBoldFont (14.0f))
{
    setColour (backgroundColourId, juce::Colour (0xff383838));
    setColour (iconColourId, juce::Colour (0x33ffffff));
    setColour (textColourId, juce::Colour (0xccffffff));
    startTimer (30);
}

void TooltipBar::timerCallback()
{
    const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
    follow (mouse.isMouse() ? mouse.getComponentUnderMouse() : nullptr);
}

juce::String TooltipBar::findTooltip (juce::Component* underMouse)
{
    for (auto* component = underMouse; component != nullptr; component = component->getParentComponent())
        if (component == underMouse || dynamic_cast<juce::ListBox*> (component) != nullptr || dynamic_cast<juce::Slider*> (component) != nullptr
             || dynamic_cast<juce::Viewport*> (component) != nullptr)
            if (auto* client = dynamic_cast<juce::TooltipClient*> (component); client != nullptr && client->getTooltip().isNotEmpty())
                return client->getTooltip();

    return {};
}

void TooltipBar::follow (juce::Component* underMouse)
{
    const auto* window = findParentComponentOfClass<ModalBaseWindow>();

    // The mouse is in another window: its tooltip is shown there.
    if (underMouse == nullptr || window == nullptr
         || (underMouse->findParentComponentOfClass<ModalBaseWindow>() != window && dynamic_cast<ModalBaseWindow*> (underMouse) != window))
        return;

    if (const auto newTooltip = findTooltip (underMouse); newTooltip.isNotEmpty())
    {
        if (tooltip == newTooltip && fadeValue == fullFade)
            return;

        tooltip = newTooltip;
        fadeValue = fullFade;
    }
    else if (tooltip.isNotEmpty())
    {
        fadeValue -= fadeStep;

        if (fadeValue <= 0.0f)
            tooltip.clear();
    }
    else
    {
        return;
    }

    repaint();
}

void TooltipBar::paint (juce::Graphics& g)
{
    if (tooltip.isEmpty())
        return;

    const auto alpha = juce::jlimit (0.0f, 1.0f, fadeValue);
    const auto getFadedColour = [&] (int id) { return findColour (id).withMultipliedAlpha (alpha); };
    auto area = getLocalBounds().withTrimmedLeft (4);

    g.fillAll (getFadedColour (backgroundColourId));

    if (showIcon)
    {
        const auto icon = TileIcons::createInformation();
        const auto size = (float) getHeight() - 8.0f;
        g.setColour (getFadedColour (iconColourId));
        g.fillPath (icon, icon.getTransformToScaleToFit ({ 4.0f, 4.0f, size, size }, true));
        area.removeFromLeft (24);
    }

    g.setColour (getFadedColour (textColourId));
    g.setFont (font);
    g.drawText (tooltip, area, juce::Justification::centredLeft);
}

} // namespace orva
