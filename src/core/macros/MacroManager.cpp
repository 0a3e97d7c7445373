#include "core/macros/MacroManager.h"

namespace orva
{

MacroManager::MacroManager (MainController* controller)
    : automationHandler (controller)
{
    for (auto& controllerNumber : midiControllers)
        controllerNumber = -1;
}

int MacroManager::getMidiController (int macroIndex) const noexcept
{
    return isMacro (macroIndex) ? midiControllers[static_cast<size_t> (macroIndex)].load() : -1;
}

void MacroManager::setMidiController (int macroIndex, int ccNumber) noexcept
{
    if (isMacro (macroIndex))
        midiControllers[static_cast<size_t> (macroIndex)] = ccNumber;
}

void MacroManager::followControls (Processor& processor)
{
    automationHandler.followControls (processor);

    if (auto* macros = getMacroChain())
        macros->followControls (processor);
}

void MacroManager::forgetProcessor (Processor& processor)
{
    for (int i = 0; i < processor.getNumChildProcessors(); ++i)
        if (auto* child = processor.getChildProcessor (i))
            forgetProcessor (*child);

    automationHandler.forgetProcessor (&processor);

    if (auto* macros = getMacroChain())
        macros->removeProcessorFromMacros (&processor);
}

} // namespace orva
