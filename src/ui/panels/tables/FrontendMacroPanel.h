#pragma once

#include "core/macros/MacroControlBroadcaster.h"
#include "ui/panels/tables/TableFloatingTileBase.h"

namespace orva
{

/** Lists the attributes that the instrument's macros move. */
class FrontendMacroPanel : public TableFloatingTileBase,
                           private MacroControlBroadcaster::MacroConnectionListener
{
public:
    explicit FrontendMacroPanel (FloatingTile* parent);
    ~FrontendMacroPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "FrontendMacroPanel"; }
    void paint (juce::Graphics&) override;

private:
    struct Row
    {
        int macroIndex;
        MacroControlBroadcaster::MacroControlledParameterData data;
    };

    MacroControlBroadcaster* getMacros() const;
    std::vector<Connection> getConnections() override;
    void changeConnection (int row, const Connection&) override;
    void removeConnection (int row) override;
    void macroConnectionChanged (int, Processor*, int, bool) override   { refreshTable(); }

    std::vector<Row> rows;
};

} // namespace orva
