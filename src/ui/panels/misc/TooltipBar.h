#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "base/notices/GroupedTimer.h"

namespace orva
{

/** A strip that explains what the mouse points at in its window. The text stays for a while and fades out. */
class TooltipBar : public juce::Component,
                   private GroupedTimer
{
public:
    enum ColourIds
    {
        iconColourId = 1,
        textColourId = 0x10,
        backgroundColourId = 0x100
    };

    TooltipBar();

    void setFont (const juce::Font& newFont)    { font = newFont; repaint(); }
    void setShowIcon (bool shouldShowIcon)      { showIcon = shouldShowIcon; repaint(); }

    /** Where a component has none, that of the nearest one around it counts. */
    static juce::String findTooltip (juce::Component*);

    /** Called every 30 ms with the component that is under the mouse. */
    void follow (juce::Component* underMouse);

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;

    static constexpr float fullFade = 3.0f, fadeStep = 0.1f;    ///< opaque down to 1

    juce::Font font;
    juce::String tooltip;
    float fadeValue = 0.0f;
    bool showIcon = true;
};

} // namespace orva
