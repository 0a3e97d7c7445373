#pragma once

#include "core/macros/MacroControlledObject.h"
#include "ui/widgets/LearningSign.h"
#include "ui/widgets/NumberTag.h"
#include "ui/widgets/TouchAndHoldComponent.h"

namespace orva
{

/** The second base of every widget that shows one attribute of one module. To MacroControlledObject it adds what can be
    seen: the badge with the macro's number and the parameter menu.

        class Knob : public juce::Slider, public MacroControlledWidget { Knob() : MacroControlledWidget (*this) {} ... };

    Its destructor takes the look off with `setLookAndFeel (nullptr)`. The owner calls `setup`, then `updateValue` at once and
    whenever the attribute has changed. */
class MacroControlledWidget : public MacroControlledObject,
                              public TouchAndHoldComponent
{
public:
    /** The widget itself, whose other base class stands before this one. */
    explicit MacroControlledWidget (juce::Component& thisWidget);

    void setup (Processor*, int parameterIndex, const juce::String& name) override;
    void connectToMacro (int macroIndex) override;
    void disconnectFromMacro() override;

    /** MIDI learn, controllers, expression and macros. Does nothing without a module. */
    void showParameterMenu();
    void touchAndHold (juce::Point<int>) override    { showParameterMenu(); }

    /** Says that the control waits for a MIDI controller, as long as it does. */
    void showLearning();

    /** Installs a look that belongs to the widget, or goes back to the instance's with null. */
    void setOwnedLookAndFeel (std::unique_ptr<juce::LookAndFeel>);

    /** Told when the user takes hold of the control and when he lets go of it. A choice or a typed value does both at once. */
    std::function<void (bool isHeld)> onHold;

    juce::Component& getWidget() const noexcept      { return widget; }
    const NumberTag& getNumberTag() const noexcept   { return numberTag; }

protected:
    /** Gives the widget the look of its instance. Bound controls do so in their `setup`. */
    void useGlobalLook();

    /** To be called first when the mouse is pressed. True when it was another button than the left one, which opened the menu. */
    bool handledByMenu (const juce::MouseEvent&);

    /** False from a press that did something else, such as opening the menu, until the next one: drags and the release must
        not reach the control then. */
    bool pressMovesControl = false;

    void setHeld (bool isHeld)                       { if (onHold != nullptr) onHold (isHeld); }

    /** Writes what was chosen or typed, as one undoable step. */
    void setByUser (float newValue);

    void repaintControl() override                   { widget.repaint(); }
    void layOutTag()                                 { numberTag.setBounds (widget.getLocalBounds()); }

    NumberTag numberTag { juce::Colour (0xff90ffb1), 3.0f, 14.0f };
    std::unique_ptr<LearningSign> learningSign;           // from the first time on

private:
    juce::Component& widget;
    std::unique_ptr<juce::LookAndFeel> ownedLookAndFeel;
};

} // namespace orva
