/*
 * Maps the type names of panels to functions that make them. Each table entry pairs a name with
 * its own instance of createPanel(), and findPanelCreator() walks the table and hands back the
 * matching function. Nothing is built during the search: a panel comes into being only when the
 * caller runs the returned creator with the tile that is to be its parent. The table is constant,
 * so lookups share no changing state and need no registration beforehand.
 */
#include "base/interface/PanelTypes.h"
#include "ui/documentation/MarkdownPreviewPanel.h"
#include "ui/expansions/ExpansionEditBar.h"
#include "ui/panels/filters/DraggableFilterPanel.h"
#include "ui/panels/filters/FilterDisplayPanel.h"
#include "ui/panels/interface/InterfaceContentPanel.h"
#include "ui/panels/keyboards/MidiKeyboardPanel.h"
#include "ui/panels/midi/MidiOverlayPanel.h"
#include "ui/panels/misc/AboutPagePanel.h"
#include "ui/panels/misc/ActivityLedPanel.h"
#include "ui/panels/misc/Note.h"
#include "ui/panels/misc/PerformanceLabelPanel.h"
#include "ui/panels/misc/PopoutButtonPanel.h"
#include "ui/panels/misc/RLottieFloatingTile.h"
#include "ui/panels/misc/SampleMapBrowser.h"
#include "ui/panels/misc/TooltipPanel.h"
#include "ui/panels/mpe/MPEPanel.h"
#include "ui/panels/processor/AhdsrGraph.h"
#include "ui/panels/processor/DataPanels.h"
#include "ui/panels/processor/SamplerConnectorPanel.h"
#include "ui/panels/processor/SignalPanels.h"
#include "ui/panels/settings/CustomSettingsPanel.h"
#include "ui/panels/settings/MidiListPanels.h"
#include "ui/panels/tables/FrontendMacroPanel.h"
#include "ui/panels/tables/MidiLearnPanel.h"
#include "ui/pools/PoolTable.h"
#include "ui/presets/PresetBrowserPanel.h"
#include "ui/tiles/EmptyComponent.h"
#include "ui/tiles/FloatingTabComponent.h"
#include "ui/tiles/PanelFactory.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"
#include "ui/tiles/SpacerPanel.h"
#include "ui/tiles/VisibilityToggleBar.h"

namespace orva
{

namespace
{
    // One instance of this template exists for each panel class in the table. They all have the
    // same signature, which is what allows panels of unrelated classes to sit in one array.
    template <class Panel>
    std::unique_ptr<FloatingTileContent> createPanel (FloatingTile* parent)
    {
        // The pointer to the panel converts to one to FloatingTileContent, so Panel must derive
        // from that class and have a constructor that takes the parent tile. Ownership goes to the
        // caller.
        return std::make_unique<Panel> (parent);
    }

    struct PanelCreator
    {
        // A plain string literal can be part of a constexpr table. A juce::Identifier could not,
        // as it is entered in a string pool at run time.
        const char* id;
        PanelFactory::Creator creator;
    };

    // A new panel type needs a line here, or findPanelCreator() will not find it. The name is
    // independent of the class: "Keyboard" makes a MidiKeyboardPanel and "PopupButton" a
    // PopoutButtonPanel. A class can thus be renamed freely, while a changed name stops matching
    // wherever the old one is still used. Names should stay unique, since the search ends at the
    // first match and a later duplicate would never be reached.
    constexpr PanelCreator creators[]
    {
        { "Spacer",                             createPanel<SpacerPanel> },
        { "VisibilityToggleBar",                createPanel<VisibilityToggleBar> },
        { "HorizontalTile",                     createPanel<HorizontalTile> },
        { "VerticalTile",                       createPanel<VerticalTile> },
        { "Tabs",                               createPanel<FloatingTabComponent> },
        { "Note",                               createPanel<Note> },

        { "Empty",                              createPanel<EmptyComponent> },
        { "PresetBrowser",                      createPanel<PresetBrowserPanel> },
        { "AboutPagePanel",                     createPanel<AboutPagePanel> },
        { "Keyboard",                           createPanel<MidiKeyboardPanel> },
        { "PerformanceLabel",                   createPanel<PerformanceLabelPanel> },
        { "ActivityLed",                        createPanel<ActivityLedPanel> },
        { "CustomSettings",                     createPanel<CustomSettingsPanel> },
        { "MidiSources",                        createPanel<MidiSourcePanel> },
        { "MidiChannelList",                    createPanel<MidiChannelPanel> },
        { "TooltipPanel",                       createPanel<TooltipPanel> },
        { "MidiLearnPanel",                     createPanel<MidiLearnPanel> },
        { "FrontendMacroPanel",                 createPanel<FrontendMacroPanel> },
        { "AudioAnalyser",                      createPanel<AudioAnalyserPanel> },
        { "Waveform",                           createPanel<WaveformPanel> },
        { "FilterDisplay",                      createPanel<FilterDisplayPanel> },
        { "DraggableFilterPanel",               createPanel<DraggableFilterPanel> },
        { "MidiOverlayPanel",                   createPanel<MidiOverlayPanel> },
        { "MPEPanel",                           createPanel<MPEPanel> },
        { "AHDSRGraph",                         createPanel<AhdsrGraphPanel> },
        { "MarkdownPanel",                      createPanel<MarkdownPreviewPanel> },

        { "PopupButton",                        createPanel<PopoutButtonPanel> },
        { "InterfacePanel",                     createPanel<InterfaceContentPanel> },
        { "SampleMapBrowser",                   createPanel<SampleMapBrowser> },
        { "ExpansionEditBar",                   createPanel<ExpansionEditBar> },
        { "SampleMapPool",                      createPanel<ExternalFileTableBase<juce::ValueTree>> },
        { "AudioFilePool",                      createPanel<ExternalFileTableBase<juce::AudioBuffer<float>>> },
        { "MidiFilePool",                       createPanel<ExternalFileTableBase<MidiFileReference>> },
        { "ImagePool",                          createPanel<ExternalFileTableBase<juce::Image>> },
        { "RLottieDevPanel",                    createPanel<RLottieFloatingTile> },
        { "GlobalConnectorStreamingSampler",    createPanel<SamplerConnectorPanel> },
        { "TableEditor",                        createPanel<TableEditorPanel> },
        { "SliderPackEditor",                   createPanel<SliderPackPanel> },
        { "Plotter",                            createPanel<PlotterPanel> }
    };
}

// Returns the creator for a type name, or nullptr for an unknown one, so the caller must check the
// result before calling it.
PanelFactory::Creator findPanelCreator (const juce::Identifier& type)
{
    // The comparison is by text and case-sensitive. "Tabs" passes four entries and returns the
    // creator of FloatingTabComponent from the fifth, while "tabs" matches nothing and runs
    // through to the end.
    for (const auto& entry : creators)
        if (type == juce::StringRef (entry.id))
            return entry.creator;

    return nullptr;
}

} // namespace orva
