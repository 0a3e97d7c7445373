/*  The middle of the interface, between the knobs and the keys: the tines, or one of the pages for effects, equaliser and settings.

    The page that is open belongs to the player's eyes, not to the sound: presets don't change it. */

const var pageNames = ["Tines", "Effects", "Equaliser", "Settings"];
const var pages = [];
const var tabs = [];

inline function showPage (index)
{
    local n = 0;    // `i` would be shared with what is painted meanwhile

    for (n = 0; n < pages.length; n++)
    {
        pages[n].set ("visible", n == index);
        tabs[n].data.isOpen = n == index;
        tabs[n].repaint();
    }
}

for (i = 0; i < pageNames.length; i++)
{
    pages[i] = addPanel (pageNames[i] + "Page", 24, 266, 872, 172);
    pages[i].set ("visible", i == 0);

    tabs[i] = addPanel (pageNames[i] + "Tab", 24 + 92 * i, 232, 88, 28);
    tabs[i].set ("allowCallbacks", "Clicks & Hover");
    tabs[i].data.name = pageNames[i];
    tabs[i].data.index = i;
    tabs[i].data.isOpen = i == 0;

    tabs[i].setPaintRoutine (function (g)
    {
        if (this.data.isOpen)
        {
            g.setColour (Paint.field);
            g.fillRoundedRectangle ([0, 0, 88, 28], 6);
        }

        g.setFont ("Oxygen Bold", 14);
        g.setColour (this.data.isOpen ? Paint.copper : (this.data.isOver ? Paint.cream : Paint.quiet));
        g.drawText (this.data.name, [0, 0, 88, 28]);
    });

    tabs[i].setMouseCallback (function (event)
    {
        this.data.isOver = event.hover;

        if (event.clicked)
            showPage (this.data.index);

        this.repaint();
    });
}

inline function addTo (page, component)
{
    component.set ("parentComponent", pageNames[page] + "Page");
    return component;
}

//==============================================================================
// Effects: one that is turned down to 0 is off, and costs nothing

const var effectGroups = [ { "title": "SPEAKER AND ROOM", "x": 0,   "width": 190 },
                           { "title": "PHASER",           "x": 200, "width": 182 },
                           { "title": "CHORUS",           "x": 392, "width": 182 },
                           { "title": "DELAY",            "x": 584, "width": 288 } ];

pages[1].setPaintRoutine (function (g)
{
    for (group in effectGroups)
        drawGroup (g, [group.x, 4, group.width, 160], group.title);

    g.setFont ("Oxygen Bold", 15);
    g.setColour (Paint.cream);
    g.drawAlignedText ("Speaker", [14, 34, 100, 18], "left");
    g.drawAlignedText ("Room", [14, 96, 100, 18], "left");
});

inline function addEffectKnob (name, effect, label, x, defaultValue, tooltip, callback)
{
    local knob = addTo (1, addKnobAt (name, label, x, 36, 88, defaultValue, tooltip, callback));
    knob.set ("pluginParameterName", effect + " " + label.toLowerCase());
    return knob;
}

inline function addEffectMenu (name, parameterName, y, items, defaultValue, tooltip, callback)
{
    local menu = addTo (1, Content.addComboBox (name, 14, y));
    menu.set ("width", 162);
    menu.set ("height", 30);
    menu.set ("items", items);
    menu.set ("defaultValue", defaultValue);
    menu.set ("tooltip", tooltip);
    menu.set ("isPluginParameter", true);
    menu.set ("pluginParameterName", parameterName);
    menu.setControlCallback (callback);
    return menu;
}

inline function phaserSpeedMoved (knob, value)      { setPhaserSpeed (value); }
inline function phaserDepthMoved (knob, value)      { setPhaserDepth (value); }
inline function chorusSpeedMoved (knob, value)      { setChorusSpeed (value); }
inline function chorusDepthMoved (knob, value)      { setChorusDepth (value); }
inline function delayTimeMoved (knob, value)        { setDelayTime (value); }
inline function delayRepeatsMoved (knob, value)     { setDelayRepeats (value); }
inline function delayLevelMoved (knob, value)       { setDelayLevel (value); }
inline function speakerChosen (menu, item)          { setSpeaker (item); }
inline function roomChosen (menu, item)             { setRoomKind (item); }

setSpeedRange (addEffectKnob ("PhaserSpeed", "Phaser", "Speed", 203, 0.0, "Phaser speed: how often it sweeps each second", phaserSpeedMoved), 0.05, 5.0, 0.4);
addEffectKnob ("PhaserDepth", "Phaser", "Depth", 291, 0.0, "Phaser depth: at 0 it is off", phaserDepthMoved);
setSpeedRange (addEffectKnob ("ChorusSpeed", "Chorus", "Speed", 395, 0.0, "Chorus speed: how often it swings each second", chorusSpeedMoved), 0.05, 5.0, 0.6);
addEffectKnob ("ChorusDepth", "Chorus", "Depth", 483, 0.0, "Chorus depth: at 0 it is off", chorusDepthMoved);

const var delayTime = addEffectKnob ("DelayTime", "Delay", "Time", 596, 0.0, "Delay time: a note length in the tempo of the song", delayTimeMoved);
delayTime.set ("mode", "TempoSync");
delayTime.set ("defaultValue", 7);
addEffectKnob ("DelayRepeats", "Delay", "Repeats", 684, 0.35, "Delay repeats: how long the echoes go on", delayRepeatsMoved);
addEffectKnob ("DelayLevel", "Delay", "Level", 772, 0.0, "Delay level: at 0 it is off", delayLevelMoved);

addEffectMenu ("Speaker", "Speaker", 56, "None\nSuitcase\nCombo", 1, "Speaker: the loudspeakers that the amplifier plays through", speakerChosen);
addEffectMenu ("RoomKind", "Kind of room", 118, "Studio\nClub\nHall\nPlate", 2, "Room: the space that the knob Room adds", roomChosen);

//==============================================================================
// Equaliser

pages[2].setPaintRoutine (function (g)
{
    drawGroup (g, [0, 4, 872, 160], "EQUALISER");
    g.setFont ("Oxygen", 14);
    g.setColour (Paint.quiet);
    g.drawAlignedText ("Switch it on,", [14, 72, 110, 18], "left");
    g.drawAlignedText ("drag the points,", [14, 90, 110, 18], "left");
    g.drawAlignedText ("turn the wheel", [14, 108, 110, 18], "left");
    g.drawAlignedText ("for their width.", [14, 126, 110, 18], "left");

    // The scale below the curve, whose ends are 20 Hz and 20 kHz
    for (mark in [[100, "100 Hz"], [1000, "1 kHz"], [10000, "10 kHz"]])
        g.drawText (mark[1], [132 + 720 * Math.log10 (mark[0] / 20) / 3 - 30, 143, 60, 14]);
});

inline function equaliserSwitched (button, isOn)    { setEqualiser (isOn); }

const var equaliserSwitch = addTo (2, Content.addButton ("EqualiserOn", 14, 38));
equaliserSwitch.set ("width", 84);
equaliserSwitch.set ("height", 30);
equaliserSwitch.set ("text", "On");
equaliserSwitch.set ("tooltip", "Switches the equaliser on and off");
equaliserSwitch.set ("isPluginParameter", true);
equaliserSwitch.set ("pluginParameterName", "Equaliser");
equaliserSwitch.setControlCallback (equaliserSwitched);

addTo (2, addTile ("EqualiserCurve", 120, 12, 744, 130, { "Type": "DraggableFilterPanel", "ProcessorId": "Equaliser", "Font": "Oxygen", "FontSize": 13,
    "ColourData": { "bgColour": "0xFF0E1C20", "textColour": "0xFFF5EBD7", "itemColour1": "0x40E59461", "itemColour2": "0xFFE59461", "itemColour3": "0x309DB4B5" } }));

Engine.addModuleStateToUserPreset ("Equaliser");

//==============================================================================
// Settings

pages[3].setPaintRoutine (function (g)
{
    drawGroup (g, [0, 4, 506, 160], "MIDI CONTROLLERS");
    drawGroup (g, [516, 4, 356, 160], "INSTRUMENT");
    g.setFont ("Oxygen", 14);
    g.drawAlignedText ("Right-click a knob to learn a controller", [180, 12, 312, 16], "right");
});

addTo (3, addTile ("MidiLearn", 8, 28, 490, 130, { "Type": "MidiLearnPanel", "Font": "Oxygen", "FontSize": 14,
    "ColourData": { "bgColour": "0x00000000", "textColour": "0xFFF5EBD7", "itemColour1": "0xFF30505A", "itemColour2": "0xFF30505A" } }));

addTo (3, addTile ("InstrumentSettings", 520, 18, 348, 144, { "Type": "CustomSettings", "Font": "Oxygen", "FontSize": 14,
    "Driver": false, "Device": false, "Output": false, "BufferSize": false, "SampleRate": false, "GlobalBPM": false, "StreamingMode": false,
    "VoiceAmountMultiplier": false, "ClearMidiCC": false, "DebugMode": false, "ScaleFactor": true, "SampleLocation": true,
    "ScaleFactorList": [0.75, 1.0, 1.25, 1.5, 1.75, 2.0],
    "ColourData": { "bgColour": "0x00000000", "textColour": "0xFFF5EBD7" } }));
