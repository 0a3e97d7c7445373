#pragma once

#include "core/macros/MidiControllerAutomationHandler.h"
#include "ui/panels/tables/TableFloatingTileBase.h"

namespace orva
{

/** Lists the attributes that MIDI controllers move. */
class MidiLearnPanel : public TableFloatingTileBase,
                       private SafeChangeListener
{
public:
    explicit MidiLearnPanel (FloatingTile* parent);
    ~MidiLearnPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "MidiLearnPanel"; }

private:
    MidiControllerAutomationHandler* getHandler() const;
    std::vector<Connection> getConnections() override;
    void changeConnection (int row, const Connection&) override;
    void removeConnection (int row) override;
    void changeListenerCallback (SafeChangeBroadcaster*) override   { refreshTable(); }

    std::vector<MidiControllerAutomationHandler::AutomationData> rows;
};

} // namespace orva
