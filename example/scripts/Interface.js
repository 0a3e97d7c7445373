// The interface, and what its knobs do. This runs once, when the instrument starts.
Content.makeFrontInterface (600, 240);

// Modules are found by the IDs that they have in preset.xml.
const var bells = Synth.getChildSynth ("Bells");
const var room = Synth.getEffect ("Room");

// Hosts and presets know a knob by its name. The mode is its range: "Linear" from 0 to 1, or "Frequency", "Decibel", "Time" and others.
inline function addKnob (name, x, mode, defaultValue)
{
    local knob = Content.addKnob (name, x, 30);
    knob.set ("mode", mode);                    // before the value, which has to lie in the range
    knob.set ("defaultValue", defaultValue);
    knob.set ("isPluginParameter", true);
    knob.set ("pluginParameterName", name);
    return knob;
}

// A function gets the knob that was turned, and its value.
inline function onVolume (knob, value)
{
    bells.setAttribute (bells.Gain, value);
}

addKnob ("Volume", 60, "Linear", 0.3).setControlCallback (onVolume);

inline function onRoom (knob, value)
{
    room.setAttribute (room.WetLevel, value);
}

addKnob ("Room", 220, "Linear", 0.2).setControlCallback (onRoom);

const var keyboard = Content.addFloatingTile ("Keyboard", 20, 150);
keyboard.set ("width", 560);
keyboard.set ("height", 72);
keyboard.setContentData ({ "Type": "Keyboard", "LowKey": 36, "HiKey": 95, "KeyWidth": 16 });

// Every script of this kind has these callbacks: for notes, controllers, a timer, and controls without a function of their own.
function onNoteOn() {}
function onNoteOff() {}
function onController() {}
function onTimer() {}
function onControl (number, value) {}
