#pragma once

#include <memory>
#include <vector>
#include "core/modulation/PlotBuffer.h"
#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

class Modulation;

/** Draws the last seconds of a modulation. The value under the mouse is written beside it; a click keeps it there. A right-click freezes the plot or chooses how much it
    shows. */
class Plotter : public juce::Component,
                public juce::SettableTooltipClient,
                private juce::Timer
{
public:
    enum ColourIds
    {
        topColourId = 1,
        bottomColourId = 2,
        textColourId = 3,
        backgroundColourId = 256
    };

    Plotter();
    ~Plotter() override;

    /** Other plots may show it, too. */
    void setModulation (Modulation&);

    /** The values that are drawn when no modulation is shown. */
    PlotBuffer& getBuffer() const noexcept;
    void setFont (const juce::Font& newFont)                        { font = newFont; }

    enum MenuItem
    {
        OneSecond = 1,
        TwoSeconds = 2,
        FourSeconds = 4,
        Freeze = 1024
    };

    juce::PopupMenu createMenu();
    void performMenuItem (int);

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override                                         { updatePath(); }

private:
    class Feed;

    void timerCallback() override;
    void setHistoryLength (int seconds);
    int getHistoryLength() const noexcept;
    void updatePath();
    float getProportion (float value) const;
    juce::String getText (float value) const;
    juce::String getHoveredText() const;
    juce::Rectangle<int> getValueBox (const juce::String& text) const;

    std::shared_ptr<Feed> feed;
    juce::uint64 numRead = 0;           ///< of the feed's values
    std::vector<float> history;         ///< a ring
    size_t writePosition = 0;
    juce::Path path;
    juce::Font font;
    PopupLookAndFeel menuLook;
    juce::Point<int> hoverPosition;     ///< the origin stands for none
    bool isHoverLocked = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (Plotter)
};

} // namespace orva
