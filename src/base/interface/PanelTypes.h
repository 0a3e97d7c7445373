#pragma once

namespace orva
{

/** The panels that a tile of the interface can hold. Layouts name them by their ids. */
struct PanelType
{
    const char* id;
    int option;                     ///< its number in menus, which also chooses its icon
    const char* settings = "";      ///< beside those of all panels: a switch has "?" behind its name, a number "#"
};

/** The first one stands in for every unknown id. */
inline constexpr PanelType panelTypes[]
{
    { "Spacer", 2 },
    { "VisibilityToggleBar", 3, "Alignment# IconIds" },
    { "HorizontalTile", 5, "Dynamic? Content" },
    { "VerticalTile", 6, "Dynamic? Content" },
    { "Tabs", 7, "Dynamic? Content CurrentTab#" },
    { "Note", 8, "Text" },
    { "RLottieDevPanel", 31 },
    { "ExpansionEditBar", 37 },
    { "ImagePool", 41 },
    { "MidiFilePool", 45 },
    { "AudioFilePool", 42 },
    { "SampleMapPool", 44 },

    { "Empty", 1 },
    { "PresetBrowser", 15, "ShowFolderButton? ShowSaveButton? ShowNotes? ShowEditButtons? ShowFavoriteIcon? ShowExpansionsAsColumn? NumColumns# ColumnWidthRatio" },
    { "AboutPagePanel", 55, "ShowProductName? UseCustomImage? CopyrightNotice ShowVersion? BuildDate? WebsiteURL" },
    { "Keyboard", 12, "KeyWidth# DisplayOctaveNumber? LowKey# HiKey# CustomGraphics? DefaultAppearance? BlackKeyRatio# ToggleMode? MidiChannel# UseVectorGraphics? UseFlatStyle? MPEKeyboard? MPEStartChannel# MPEEndChannel#" },
    { "PerformanceLabel", 47 },
    { "MidiOverlayPanel", 13, "ProcessorId Index#" },
    { "ActivityLed", 48, "OnImage OffImage ShowMidiLabel?" },
    { "CustomSettings", 51, "Driver? Device? Output? BufferSize? SampleRate? GlobalBPM? ScaleFactor? StreamingMode? VoiceAmountMultiplier? ClearMidiCC? SampleLocation? DebugMode? ScaleFactorList" },
    { "MidiSources", 53 },
    { "MidiChannelList", 54 },
    { "TooltipPanel", 52 },
    { "MidiLearnPanel", 11 },
    { "FrontendMacroPanel", 14 },
    { "AudioAnalyser", 28, "ProcessorId Index#" },
    { "Waveform", 57, "ProcessorId Index#" },
    { "FilterDisplay", 61, "ProcessorId Index#" },
    { "DraggableFilterPanel", 62, "ProcessorId Index#" },
    { "MPEPanel", 63 },
    { "AHDSRGraph", 58, "ProcessorId Index#" },
    { "MarkdownPanel", 60, "ShowToc? ShowSearch? ShowBack? BoldFontName FixTocWidth# StartURL ServerUpdateURL" },

    { "PopupButton", 46, "ButtonText Width# Height# PopoutData" },
    { "InterfacePanel", 24 },
    { "SampleMapBrowser", 56, "SamplerId SampleList" },
    { "GlobalConnectorStreamingSampler", 16, "ProcessorId Index#" },
    { "TableEditor", 25, "ProcessorId Index#" },
    { "SliderPackEditor", 26, "ProcessorId Index#" },
    { "Plotter", 27, "ProcessorId Index#" }
};

/** Panels that a script is offered for its interface. It may set all others, too. */
inline constexpr int firstScriptPanelType = 12, numScriptPanelTypes = 20;

} // namespace orva
