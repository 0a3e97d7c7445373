#include "ui/panels/tables/FrontendMacroPanel.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"

namespace orva
{

FrontendMacroPanel::FrontendMacroPanel (FloatingTile* parent) : TableFloatingTileBase (parent, "Source")
{
    setName ("Macro Edit Table");

    if (auto* macros = getMacros())
        macros->addMacroConnectionListener (this);

    refreshTable();
}

FrontendMacroPanel::~FrontendMacroPanel()
{
    if (auto* macros = getMacros())
        macros->removeMacroConnectionListener (this);
}

MacroControlBroadcaster* FrontendMacroPanel::getMacros() const
{
    auto* controller = getMainController();
    return controller != nullptr ? controller->getMacroManager().getMacroChain() : nullptr;
}

std::vector<TableFloatingTileBase::Connection> FrontendMacroPanel::getConnections()
{
    std::vector<Connection> connections;
    rows.clear();

    auto* macros = getMacros();

    if (macros == nullptr || ! getMainController()->getMacroManager().isMacroEnabledOnFrontend())
        return connections;

    for (int i = 0; i < MacroControlBroadcaster::numMacros; ++i)
    {
        const auto& macro = *macros->getMacroControlData (i);

        for (const auto& connection : macro.getParameters())
        {
            const auto& data = rows.emplace_back (Row { i, connection.getPresent() }).data;
            connections.push_back ({ macro.getMacroName(), data.parameterName, data.macroRange, data.parameterRange, data.inverted });
        }
    }

    return connections;
}

void FrontendMacroPanel::changeConnection (int row, const Connection& connection)
{
    auto& [macroIndex, data] = rows[(size_t) row];
    data.macroRange.start = connection.range.start;
    data.macroRange.end = connection.range.end;
    data.inverted = connection.isInverted;

    if (auto* macros = getMacros())
        macros->getMacroControlData (macroIndex)->updateParameter (data);
}

void FrontendMacroPanel::removeConnection (int row)
{
    const auto [macroIndex, data] = rows[(size_t) row];

    if (auto* macros = getMacros())
        macros->getMacroControlData (macroIndex)->removeParameterByName (data.parameterName, data.processor);
}

void FrontendMacroPanel::paint (juce::Graphics& g)
{
    if (auto* controller = getMainController(); controller != nullptr && controller->getMacroManager().isMacroEnabledOnFrontend())
        return;

    g.setColour (juce::Colour (0xff682222));
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText ("Macros are not enabled on the Front Interface", getLocalBounds(), juce::Justification::centred);
}

} // namespace orva
