#include "core/macros/MacroManager.h"

namespace orva
{

MacroManager::MacroManager (MainController* controller)
    : automationHandler (controller)
{
    for (auto& controllerNumber : midiControllers)
        controllerNumber = -1;
}

MacroManager::ScopedTurn::ScopedTurn (MacroManager& m, int macroIndex) noexcept
    : manager (m), isFirst (std::none_of (m.turns.begin(), m.turns.end(), [id = juce::Thread::getCurrentThreadId()] (auto& turn) { return turn == id; }))
{
    if (isMacro (macroIndex))
        manager.turns[static_cast<size_t> (macroIndex)] = juce::Thread::getCurrentThreadId();
}

MacroManager::ScopedTurn::~ScopedTurn()
{
    if (isFirst)
        for (auto& turn : manager.turns)
            if (auto id = juce::Thread::getCurrentThreadId(); turn == id)
                turn.compare_exchange_strong (id, nullptr);     // another thread may turn it by now
}

bool MacroManager::hasHadTurn (int macroIndex) const noexcept
{
    return isMacro (macroIndex) && turns[static_cast<size_t> (macroIndex)] == juce::Thread::getCurrentThreadId();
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
