#include "ui/panels/tables/MidiLearnPanel.h"

#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"

namespace orva
{

MidiLearnPanel::MidiLearnPanel (FloatingTile* parent) : TableFloatingTileBase (parent, "CC #")
{
    setName ("MIDI Control List");
    refreshTable();
}

MidiControllerAutomationHandler* MidiLearnPanel::getHandler() const
{
    auto* controller = getMainController();
    return controller != nullptr ? &controller->getMacroManager().getMidiControlAutomationHandler() : nullptr;
}

std::vector<TableFloatingTileBase::Connection> MidiLearnPanel::getConnections()
{
    std::vector<Connection> connections;
    rows = getHandler() != nullptr ? getHandler()->getAssignments() : std::vector<MidiControllerAutomationHandler::AutomationData>();

    for (const auto& data : rows)
    {
        const auto isLive = data.processor != nullptr;
        connections.push_back ({ isLive ? juce::String (data.ccNumber) : juce::String(),
                                 isLive ? Processor::getAutomationParameterName (data.processor, data.attribute) : juce::String(),
                                 data.parameterRange, data.fullRange, data.inverted });
    }

    return connections;
}

void MidiLearnPanel::changeConnection (int row, const Connection& connection)
{
    auto& data = rows[(size_t) row];
    data.parameterRange = connection.range;
    data.inverted = connection.isInverted;

    if (auto* handler = getHandler())
        handler->updateAssignment (data);
}

void MidiLearnPanel::removeConnection (int row)
{
    const auto data = rows[(size_t) row];

    if (auto* handler = getHandler())
        handler->removeAssignment (data.processor, data.attribute, juce::sendNotification, data.ccNumber);
}

} // namespace orva
