#include "ui/widgets/MacroControlledWidget.h"
#include "core/controller/MainController.h"
#include "ui/widgets/ParameterMenu.h"

namespace orva
{

MacroControlledWidget::MacroControlledWidget (juce::Component& thisWidget) : widget (thisWidget)
{
    numberTag.setAlwaysOnTop (true);
    widget.addChildComponent (numberTag);
}

void MacroControlledWidget::setup (Processor* newProcessor, int newParameterIndex, const juce::String& newName)
{
    if (auto* look = newProcessor->getMainController()->getGlobalLookAndFeel())
        numberTag.setLookAndFeel (look);

    MacroControlledObject::setup (newProcessor, newParameterIndex, newName);
}

void MacroControlledWidget::connectToMacro (int newMacroIndex)
{
    MacroControlledObject::connectToMacro (newMacroIndex);
    numberTag.setNumber (newMacroIndex + 1);
    numberTag.setVisible (true);
}

void MacroControlledWidget::disconnectFromMacro()
{
    MacroControlledObject::disconnectFromMacro();
    numberTag.setNumber (0);
    numberTag.setVisible (false);
}

void MacroControlledWidget::useGlobalLook()
{
    widget.setLookAndFeel (getProcessor() != nullptr ? getProcessor()->getMainController()->getGlobalLookAndFeel() : nullptr);
}

void MacroControlledWidget::setOwnedLookAndFeel (std::unique_ptr<juce::LookAndFeel> newLook)
{
    if (newLook != nullptr)
        widget.setLookAndFeel (newLook.get());
    else
        useGlobalLook();

    ownedLookAndFeel = std::move (newLook);
}

//==============================================================================
void MacroControlledWidget::showParameterMenu()
{
    if (isParameterMenuEnabled() && getProcessor() != nullptr)
        ParameterMenu::show (*this);
}

void MacroControlledWidget::showLearning()
{
    if (learningSign == nullptr)
        learningSign = std::make_unique<LearningSign>();

    learningSign->showOver (widget, *this);
}

void MacroControlledWidget::setByUser (float newValue)
{
    setHeld (true);
    setAttributeWithUndo (newValue);
    setHeld (false);
}

bool MacroControlledWidget::handledByMenu (const juce::MouseEvent& e)
{
    pressMovesControl = e.mods.isLeftButtonDown();

    if (! pressMovesControl)
        showParameterMenu();

    return ! pressMovesControl;
}

} // namespace orva
