#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** For components on which a press that is held in place means something of its own. */
class TouchAndHoldComponent
{
public:
    virtual ~TouchAndHoldComponent() = default;

    /** The press at this position was held. */
    virtual void touchAndHold (juce::Point<int> downPosition) = 0;

    void setTouchAndHoldEnabled (bool shouldBeEnabled) noexcept    { touchAndHoldEnabled = shouldBeEnabled; }

    /** Fires once for each press; does nothing when the pointer has moved by 8 pixels or more. */
    class UpdateTimer : public juce::Timer
    {
    public:
        explicit UpdateTimer (TouchAndHoldComponent& c) : owner (c) {}
        void timerCallback() override;

        juce::Point<int> downPosition;
        float distance = 0.0f;

    private:
        TouchAndHoldComponent& owner;
    };

protected:
    UpdateTimer touchTimer { *this };

private:
    bool touchAndHoldEnabled = true;
};

} // namespace orva
