#pragma once

#include "core/macros/MidiControllerAutomationHandler.h"
#include "ui/panels/tables/TableFloatingTileBase.h"

namespace orva
{

/** Lists the attributes that MIDI controllers move. */
class MidiLearnPanel : public TableFloatingTileBase
{
public:
    explicit MidiLearnPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "MidiLearnPanel"; }

private:
    MidiControllerAutomationHandler* getHandler() const;
    std::vector<Connection> getConnections() override;
    void changeConnection (int row, const Connection&) override;
    void removeConnection (int row) override;

    std::vector<MidiControllerAutomationHandler::AutomationData> rows;
};

} // namespace orva
