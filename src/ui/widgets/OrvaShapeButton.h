#pragma once

#include "base/icons/PathFactory.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A button with an icon, green when it is on. Its icon may be another one then.

    For a button that clicks toggle, call setClickingTogglesState (true) and add the button to its own listeners. */
class OrvaShapeButton : public juce::ShapeButton,
                        public juce::Button::Listener
{
public:
    /** The factory is asked for the icon with the button's name, and for that of the off state if there is a name for it. */
    OrvaShapeButton (const juce::String& name, juce::Button::Listener*, const PathFactory&, const juce::String& offName = {});

    /** Tells no listener. */
    void setToggleStateAndUpdateIcon (bool shouldBeOn, bool forceUpdate = false);

    void buttonClicked (juce::Button*) override     { refreshShapeAndColours(); }

private:
    void refreshShapeAndColours();

    const juce::Colour onColour { 0xff90ffb1 };
    const juce::Path onPath, offPath;
};

} // namespace orva
