#include "ui/widgets/ParameterMenu.h"
#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"
#include "core/tree/ProcessorIterator.h"
#include "ui/widgets/MenuOptions.h"

namespace orva
{

namespace
{
    /** The parameter that the menu is about. */
    struct MenuTarget
    {
        explicit MenuTarget (const MacroControlledWidget& c)
            : control (c),
              macroManager (c.getProcessor()->getMainController()->getMacroManager()),
              learning (macroManager.getMidiControlAutomationHandler())
        {
        }

        bool isLearning() const
        {
            return learning.isLearning (control.getProcessor(), control.getParameterIndex());
        }

        int getController() const
        {
            return learning.getAssignedController (control.getProcessor(), control.getParameterIndex());
        }

        MpeModule* findGesture() const
        {
            auto* root = getRootProcessor (control.getProcessor()->getMainController());
            return dynamic_cast<MpeModule*> (Processor::findProcessorWithId (root, control.getWidget().getName() + "MPE"));
        }

        MacroControlBroadcaster::MacroControlData* getMacro (int index) const
        {
            auto* macros = macroManager.getMacroChain();
            return macros != nullptr ? macros->getMacroControlData (index) : nullptr;
        }

        const MacroControlledWidget& control;
        MacroManager& macroManager;
        MidiControllerAutomationHandler& learning;
    };

    /** The name of a controller for players, such as "Modulation Wheel"; many have none. */
    juce::String getControllerName (int number)
    {
        const juce::String name (juce::MidiMessage::getControllerName (number));
        return name.replace (" (coarse)", {}).replace (" (on/off)", {}).replace ("Sustenuto", "Sostenuto");
    }

    void addControllers (juce::PopupMenu& menu, int assigned)
    {
        juce::PopupMenu controllers;

        for (int number = 1; number < 127; ++number)
        {
            juce::PopupMenu::Item item ("CC #" + juce::String (number));
            item.itemID = ParameterMenu::FirstController + number;
            item.isTicked = number == assigned;
            item.shortcutKeyDescription = getControllerName (number);
            controllers.addItem (std::move (item));
        }

        menu.addSubMenu ("Assign MIDI CC", controllers);
    }

    void addGesture (juce::PopupMenu& menu, const MenuTarget& target)
    {
        const auto& mpe = target.learning.getMPEData();

        if (auto* gesture = mpe.isMpeEnabled() ? target.findGesture() : nullptr)
        {
            if (mpe.isConnected (gesture))
                menu.addItem (ParameterMenu::RemoveMpeGesture, "Remove MPE Gesture");
            else
                menu.addItem (ParameterMenu::AddMpeGesture, "Add MPE Gesture");
        }
    }

    void addMacros (juce::PopupMenu& menu, const MenuTarget& target)
    {
        if (target.control.getMacroIndex() >= 0)
        {
            menu.addItem (ParameterMenu::RemoveMacro, "Remove Macro control");
            return;
        }

        if (! target.macroManager.isMacroEnabledOnFrontend())
            return;

        for (int i = 0; i < MacroControlBroadcaster::numMacros; ++i)
            if (auto* macro = target.getMacro (i))
                if (const auto name = macro->getMacroName(); name.isNotEmpty())
                    menu.addItem (ParameterMenu::FirstMacro + i, "Add to " + name);
    }
}

juce::PopupMenu ParameterMenu::create (const MacroControlledWidget& control)
{
    const MenuTarget target (control);
    const auto assigned = target.getController();

    juce::PopupMenu menu;
    menu.setLookAndFeel (control.getProcessor()->getMainController()->getGlobalLookAndFeel());
    menu.addItem (LearnController, "Learn MIDI CC", true, target.isLearning());
    addControllers (menu, assigned);
    addGesture (menu, target);

    if (assigned >= 0)
        menu.addItem (RemoveController, "Remove CC " + juce::String (assigned));

    addMacros (menu, target);
    return menu;
}

void ParameterMenu::perform (MacroControlledWidget& control, int item)
{
    auto* processor = control.getProcessor();

    if (processor == nullptr || item == 0)
        return;

    const MenuTarget target (control);
    auto& learning = target.learning;
    const auto parameter = control.getParameterIndex();
    const auto range = control.getRange();

    if (item >= FirstController)
    {
        learning.assignController (processor, parameter, range, item - FirstController);
    }
    else if (item >= FirstMacro)
    {
        if (auto* macro = target.getMacro (item - FirstMacro))
            macro->addParameter (processor, parameter, control.getParameterName(), range);
    }
    else if (item == LearnController)
    {
        auto* macros = target.macroManager.getMacroChain();

        if (target.isLearning())
            return learning.cancelPendingLearn();

        learning.setPendingLearn (processor, parameter, range, macros != nullptr ? macros->getMacroIndexFor (processor, parameter) : -1);
        control.showLearning();
    }
    else if (item == RemoveController)
    {
        learning.removeAssignment (processor, parameter, juce::sendNotification, target.getController());
    }
    else if (item == RemoveMacro)
    {
        if (auto* macro = target.getMacro (control.getMacroIndex()))
            macro->removeParameterByName (control.getParameterName(), processor);
    }
    else if (auto* gesture = target.findGesture())
    {
        if (item == AddMpeGesture)
            learning.getMPEData().addConnection (gesture);
        else
            learning.getMPEData().removeConnection (gesture);
    }
}

void ParameterMenu::show (MacroControlledWidget& control)
{
    const juce::Component::SafePointer<juce::Component> widget (&control.getWidget());

    create (control).showMenuAsync (getMenuOptions (control.getWidget()), [widget, &control] (int item)
    {
        if (widget != nullptr)
            perform (control, item);
    });
}

} // namespace orva
