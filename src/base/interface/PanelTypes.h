#pragma once

namespace orva
{

/** The panels that a tile of the interface can hold. Layouts name them by their ids. */
struct PanelType
{
    const char* id;
    int option;     ///< its number in menus, which also chooses its icon
};

/** The first one stands in for every unknown id. */
inline constexpr PanelType panelTypes[]
{
    { "Spacer", 2 },
    { "VisibilityToggleBar", 3 },
    { "HorizontalTile", 5 },
    { "VerticalTile", 6 },
    { "Tabs", 7 },
    { "Note", 8 },
    { "RLottieDevPanel", 31 },
    { "ExpansionEditBar", 37 },
    { "ImagePool", 41 },
    { "MidiFilePool", 45 },
    { "AudioFilePool", 42 },
    { "SampleMapPool", 44 },

    { "Empty", 1 },
    { "PresetBrowser", 15 },
    { "AboutPagePanel", 55 },
    { "Keyboard", 12 },
    { "PerformanceLabel", 47 },
    { "MidiOverlayPanel", 13 },
    { "ActivityLed", 48 },
    { "CustomSettings", 51 },
    { "MidiSources", 53 },
    { "MidiChannelList", 54 },
    { "TooltipPanel", 52 },
    { "MidiLearnPanel", 11 },
    { "FrontendMacroPanel", 14 },
    { "AudioAnalyser", 28 },
    { "Waveform", 57 },
    { "FilterDisplay", 61 },
    { "DraggableFilterPanel", 62 },
    { "MPEPanel", 63 },
    { "AHDSRGraph", 58 },
    { "MarkdownPanel", 60 },

    { "PopupButton", 46 },
    { "InterfacePanel", 24 },
    { "SampleMapBrowser", 56 },
    { "GlobalConnectorStreamingSampler", 16 },
    { "TableEditor", 25 },
    { "SliderPackEditor", 26 },
    { "Plotter", 27 }
};

/** Those that a script is offered for its interface. It may set all. */
inline constexpr int firstScriptPanelType = 12, numScriptPanelTypes = 20;

} // namespace orva
