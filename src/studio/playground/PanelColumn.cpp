#include "studio/playground/PanelColumn.h"

#include "base/text/EmbeddedFonts.h"

namespace snex::jit
{

PanelColumn::PanelColumn()
{
    setViewedComponent (&content, false);
    setScrollBarsShown (true, false);
}

juce::TextButton& PanelColumn::add (const char* buttonText, const char* title, juce::Component& panel, GetHeight getHeight)
{
    auto& part = *parts.emplace_back (new Part { juce::TextButton (buttonText), Header (title), panel, std::move (getHeight) });
    content.addChildComponent (part.header);
    content.addChildComponent (panel);

    part.button.setClickingTogglesState (true);
    part.button.onClick = [this, &part]
    {
        part.panel.setVisible (part.button.getToggleState());
        onChange();
    };

    return part.button;
}

bool PanelColumn::showsPanels() const
{
    return std::any_of (parts.begin(), parts.end(), [] (const auto& part) { return part->panel.isVisible(); });
}

void PanelColumn::layOut()
{
    constexpr auto headerHeight = 20, smallestSharedHeight = 160;
    const juce::ScopedValueSetter<bool> isPlacing (content.isLaidOut, true);
    const auto width = getWidth() - getScrollBarThickness();
    const auto numSharing = (int) std::count_if (parts.begin(), parts.end(), [] (const auto& part) { return part->panel.isVisible() && part->getHeight == nullptr; });
    auto y = 0, sharedHeight = 0;

    for (const auto& part : parts)
    {
        auto& panel = part->panel;
        part->header.setVisible (panel.isVisible());

        if (! panel.isVisible())
            continue;

        if (part->getHeight == nullptr && sharedHeight == 0)
            sharedHeight = juce::jmax (smallestSharedHeight, (getHeight() - y) / numSharing - headerHeight);

        part->header.setBounds (0, y, width, headerHeight);
        panel.setSize (width, panel.getHeight());       // some are as high as their content needs
        panel.setBounds (0, y + headerHeight, width, part->getHeight != nullptr ? part->getHeight (width) : sharedHeight);
        y = panel.getBottom();
    }

    content.setSize (width, y);
}

void PanelColumn::Content::childBoundsChanged (juce::Component*)
{
    if (! isLaidOut)
        column.layOut();
}

void PanelColumn::Header::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0x66000000));
    g.setColour (juce::Colours::white);
    g.setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (getName(), getLocalBounds(), juce::Justification::centred);
}

} // namespace snex::jit
