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

    /** Rows, pages and the boxes of values cover what they belong to: that one's tooltip counts where they have none. */
    static juce::String findTooltip (juce::Component* underMouse);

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
