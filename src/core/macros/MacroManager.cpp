#include "core/macros/MacroManager.h"

namespace orva
{

MacroManager::MacroManager (MainController* controller)
    : automationHandler (controller)
{
    for (auto& controllerNumber : midiControllers)
        controllerNumber = -1;
}

template <typename Movements>
static auto* findMovement (Movements& movements, juce::Thread::ThreadID thread) noexcept
{
    const auto found = std::find_if (movements.begin(), movements.end(), [thread] (auto& m) { return m.thread == thread; });
    return found != movements.end() ? &*found : nullptr;
}

MacroManager::Movement* MacroManager::getMovement() noexcept
{
    const auto thread = juce::Thread::getCurrentThreadId();

    if (auto* present = findMovement (movements, thread))
        return present;

    for (auto& movement : movements)
        if (juce::Thread::ThreadID free = nullptr; movement.thread.compare_exchange_strong (free, thread))
            return &movement;

    return nullptr;
}

MacroManager::ScopedTurn::ScopedTurn (MacroManager& manager, int macroIndex) noexcept
    : movement (manager.getMovement()), outerTurning (movement != nullptr ? movement->turning : 0)
{
    if (movement != nullptr)
    {
        movement->turning |= 1u << macroIndex;
        ++movement->numTurns;
    }
}

MacroManager::ScopedTurn::~ScopedTurn()
{
    if (movement == nullptr)
        return;

    movement->turning = outerTurning;

    if (outerTurning == 0)
    {
        movement->numTurns = 0;
        movement->thread = nullptr;
    }
}

bool MacroManager::mayTurn (int macroIndex) const noexcept
{
    const auto* movement = findMovement (movements, juce::Thread::getCurrentThreadId());
    return movement == nullptr || (movement->numTurns < mostTurns && (movement->turning & 1u << macroIndex) == 0);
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
