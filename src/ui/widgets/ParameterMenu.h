#pragma once

#include "ui/widgets/MacroControlledWidget.h"

namespace orva
{

/** The menu that a right click on a bound control opens: MIDI controllers, per-note expression and macros.

    The expression modulator that belongs to a control bears the control's name with "MPE" behind it. */
struct ParameterMenu
{
    enum Item
    {
        LearnController = 1,
        RemoveController,
        AddMpeGesture,
        RemoveMpeGesture,
        RemoveMacro,
        FirstMacro = 50,
        FirstController = 300    ///< plus the controller's number
    };

    /** The control must be bound to a module that lives. */
    static juce::PopupMenu create (const MacroControlledWidget&);

    /** Carries out a choice; 0 stands for none. */
    static void perform (MacroControlledWidget&, int item);

    /** Opens the menu at the mouse and carries out the choice. */
    static void show (MacroControlledWidget&);
};

} // namespace orva
