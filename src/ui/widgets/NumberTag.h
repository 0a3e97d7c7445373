#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A small badge in the top right corner of the widget that it covers, such as the number of the macro that moves it.
    The mouse doesn't see it. */
class NumberTag : public juce::Component
{
public:
    struct LookAndFeelMethods
    {
        virtual ~LookAndFeelMethods() = default;
        virtual void drawNumberTag (juce::Graphics&, juce::Colour&, juce::Rectangle<int> area, int offset, int size, int number);
    };

    struct DefaultLookAndFeel : public juce::LookAndFeel_V3,
                                public LookAndFeelMethods {};

    NumberTag (juce::Colour shadowColour, float distanceFromEdges, float sideLength);
    ~NumberTag() override;

    /** 0 shows nothing. */
    void setNumber (int newNumber);
    int getNumber() const noexcept    { return number; }

    void paint (juce::Graphics&) override;

private:
    int number = 0;
    const float offset, size;
    juce::Colour colour;
    DefaultLookAndFeel defaultLookAndFeel;
};

} // namespace orva
