/*
 * Stacks toggle buttons at a fixed distance and passes their clicks on with the index.
 */
#include "ui/widgets/ToggleButtonList.h"

namespace orva
{

static constexpr int toggleHeight = 26, toggleDistance = 28;

ToggleButtonList::ToggleButtonList (const juce::StringArray& names)
{
    setLookAndFeel (&look);
    setSize (250, 20);
    rebuildList (names);
}

ToggleButtonList::~ToggleButtonList()
{
    // The look is a member and dies before the component base, which must not keep a pointer to
    // it.
    setLookAndFeel (nullptr);
}

void ToggleButtonList::rebuildList (const juce::StringArray& names)
{
    buttons.clear();

    for (int i = 0; i < names.size(); ++i)
    {
        auto& button = *buttons.emplace_back (std::make_unique<juce::ToggleButton> (names[i]));
        addAndMakeVisible (button);

        button.onClick = [this, i]
        {
            if (onToggle != nullptr)
                onToggle (i, getButton (i).getToggleState());
        };
    }

    setSize (getWidth(), toggleDistance * names.size());
    // setSize calls resized only when the size changes, so a new list of equal length would
    // otherwise stay without bounds.
    resized();
}

void ToggleButtonList::setTextStyle (juce::Colour colour, const juce::Font& font)
{
    look.textColour = colour;
    look.font = font;
    repaint();
}

void ToggleButtonList::resized()
{
    for (int i = 0; i < getNumButtons(); ++i)
        getButton (i).setBounds (0, i * toggleDistance, getWidth(), toggleHeight);
}

} // namespace orva
