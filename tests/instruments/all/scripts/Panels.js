// A tile for each panel that an interface can hold, one a line. It has the name of its panel. The second function is for panels
// that show a module.

inline function addPanelTile (type)
{
    place (Content.addFloatingTile (type, 0, 0)).setContentData ({ "Type": type });
}

inline function addModuleTile (type, moduleId)
{
    place (Content.addFloatingTile (type, 0, 0)).setContentData ({ "Type": type, "ProcessorId": moduleId, "Index": 0 });
}

addModuleTile ("AHDSRGraph", "AHDSR");
addPanelTile ("AboutPagePanel");
addPanelTile ("ActivityLed");
addModuleTile ("AudioAnalyser", "Analyser");
addPanelTile ("AudioFilePool");
addPanelTile ("CustomSettings");
addModuleTile ("DraggableFilterPanel", "CurveEq");
addPanelTile ("Empty");
addPanelTile ("ExpansionEditBar");
addModuleTile ("FilterDisplay", "PolyphonicFilter");
addPanelTile ("FrontendMacroPanel");
addModuleTile ("GlobalConnectorStreamingSampler", "Sampler");
addPanelTile ("HorizontalTile");
addPanelTile ("ImagePool");
addPanelTile ("Keyboard");
addPanelTile ("MPEPanel");
addPanelTile ("MarkdownPanel");
addPanelTile ("MidiChannelList");
addPanelTile ("MidiFilePool");
addPanelTile ("MidiLearnPanel");
addModuleTile ("MidiOverlayPanel", "MIDI Player");
addPanelTile ("MidiSources");
addPanelTile ("Note");
addPanelTile ("PerformanceLabel");
addModuleTile ("Plotter", "LFO");
addPanelTile ("PopupButton");
addPanelTile ("PresetBrowser");
addPanelTile ("RLottieDevPanel");
addModuleTile ("SliderPackEditor", "LFO");
addPanelTile ("SampleMapBrowser");
addPanelTile ("SampleMapPool");
addPanelTile ("Spacer");
addModuleTile ("TableEditor", "Velocity");
addPanelTile ("Tabs");
addPanelTile ("TooltipPanel");
addPanelTile ("VerticalTile");
addPanelTile ("VisibilityToggleBar");
addModuleTile ("Waveform", "LFO");
