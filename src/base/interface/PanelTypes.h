#pragma once

namespace orva
{

/** The panels that a tile of the interface can hold. Layouts name them by their ids. */
struct PanelType
{
    const char* id;
    int option;             ///< its number in menus, which also chooses its icon

    // The settings that its panel has beside those of all panels, for whoever tells a mistake in them
    const char* switches = "";
    const char* numbers = "";
    const char* others = "";
};

/** The first one stands in for every unknown id. */
inline constexpr PanelType panelTypes[]
{
    { "Spacer", 2 },
    { "VisibilityToggleBar", 3, "", "Alignment", "IconIds" },
    { "HorizontalTile", 5, "Dynamic", "", "Content" },
    { "VerticalTile", 6, "Dynamic", "", "Content" },
    { "Tabs", 7, "Dynamic", "CurrentTab", "Content" },
    { "Note", 8, "", "", "Text" },
    { "RLottieDevPanel", 31 },
    { "ExpansionEditBar", 37 },
    { "ImagePool", 41 },
    { "MidiFilePool", 45 },
    { "AudioFilePool", 42 },
    { "SampleMapPool", 44 },

    { "Empty", 1 },
    { "PresetBrowser", 15, "ShowFolderButton ShowSaveButton ShowNotes ShowEditButtons ShowFavoriteIcon ShowExpansionsAsColumn", "NumColumns", "ColumnWidthRatio" },
    { "AboutPagePanel", 55, "ShowProductName UseCustomImage ShowVersion BuildDate", "", "CopyrightNotice WebsiteURL" },
    { "Keyboard", 12, "DisplayOctaveNumber CustomGraphics DefaultAppearance ToggleMode UseVectorGraphics UseFlatStyle MPEKeyboard", "KeyWidth LowKey HiKey BlackKeyRatio MidiChannel MPEStartChannel MPEEndChannel" },
    { "PerformanceLabel", 47 },
    { "MidiOverlayPanel", 13, "", "Index", "ProcessorId" },
    { "ActivityLed", 48, "ShowMidiLabel", "", "OnImage OffImage" },
    { "CustomSettings", 51, "Driver Device Output BufferSize SampleRate GlobalBPM ScaleFactor StreamingMode VoiceAmountMultiplier ClearMidiCC SampleLocation DebugMode", "", "ScaleFactorList" },
    { "MidiSources", 53 },
    { "MidiChannelList", 54 },
    { "TooltipPanel", 52 },
    { "MidiLearnPanel", 11 },
    { "FrontendMacroPanel", 14 },
    { "AudioAnalyser", 28, "", "Index", "ProcessorId" },
    { "Waveform", 57, "", "Index", "ProcessorId" },
    { "FilterDisplay", 61, "", "Index", "ProcessorId" },
    { "DraggableFilterPanel", 62, "", "Index", "ProcessorId" },
    { "MPEPanel", 63 },
    { "AHDSRGraph", 58, "", "Index", "ProcessorId" },
    { "MarkdownPanel", 60, "ShowToc ShowSearch ShowBack", "FixTocWidth", "BoldFontName StartURL ServerUpdateURL" },

    { "PopupButton", 46, "", "Width Height", "ButtonText PopoutData" },
    { "InterfacePanel", 24 },
    { "SampleMapBrowser", 56, "", "", "SamplerId SampleList" },
    { "GlobalConnectorStreamingSampler", 16, "", "Index", "ProcessorId" },
    { "TableEditor", 25, "", "Index", "ProcessorId" },
    { "SliderPackEditor", 26, "", "Index", "ProcessorId" },
    { "Plotter", 27, "", "Index", "ProcessorId" }
};

/** Panels that a script is offered for its interface. It may set all others, too. */
inline constexpr int firstScriptPanelType = 12, numScriptPanelTypes = 20;

} // namespace orva
