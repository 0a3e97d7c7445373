// Version 1

Content.makeFrontInterface (700, 200);

const var wave = Synth.getChildSynth ("Wave");
const var filter = Synth.getEffect ("Filter");
const var vibrato = Synth.getModulator ("Vibrato");
const var room = Synth.getEffect ("Room");
const var slot = Synth.getSlotFX ("Slot");
reg numPlaced = 0;

inline function place (control, callback)
{
    control.setPosition (10 + 140 * (numPlaced % 5), 10 + 60 * Math.floor (numPlaced / 5), 128, 48);
    control.set ("isPluginParameter", true);
    control.setControlCallback (callback);
    numPlaced = numPlaced + 1;
    return control;
}

inline function addKnob (name, minimum, maximum, middle, defaultValue, callback)
{
    local knob = Content.addKnob (name, 0, 0);
    knob.set ("min", minimum);
    knob.set ("max", maximum);
    knob.set ("middlePosition", middle);
    knob.set ("defaultValue", defaultValue);
    return place (knob, callback);
}

inline function setVolume (component, value)        { wave.setAttribute (wave.Gain, Engine.getGainFactorForDecibels (value)); }
inline function setCutoff (component, value)        { filter.setAttribute (filter.Frequency, value); }
inline function setRoom (component, value)          { room.setAttribute (room.WetLevel, value); }
inline function setVibrato (component, value)       { vibrato.setAttribute (vibrato.Frequency, value); }

// An effect that is only there when it is wanted. No module is made on the audio thread, where hosts move their parameters.
inline function setBoost (component, value)
{
    if (value)
        Synth.addEffect ("SimpleGain", "Boost", -1);
    else
        for (effect in Synth.getAllEffects ("^Boost$"))
            Synth.removeEffect (effect);
}

const var effects = ["", "Delay", "SimpleReverb", "Saturator"];

inline function setEffect (component, value)        { slot.setEffect (effects[value - 1]); }

addKnob ("Volume", -40, 0, -12, -6, setVolume);
addKnob ("Cutoff", 20, 20000, 1500, 8000, setCutoff);
addKnob ("Vibrato", 0.5, 10, 5, 5, setVibrato);
addKnob ("Room", 0, 1, 0.5, 0.2, setRoom);

const var effect = Content.addComboBox ("Effect", 0, 0);
effect.set ("items", "None\nEcho\nHall\nTube");
effect.set ("defaultValue", 1);
place (effect, setEffect);

place (Content.addButton ("Boost", 0, 0), setBoost).set ("isPluginParameter", false);

const var curve = Content.addTable ("Curve", 290, 70);
curve.set ("processorId", "Touch");

Content.addButton ("Test", 430, 70).set ("isMomentary", true);

// Kept among the presets
Engine.dumpAsJSON ({ "started": true }, "Start.json");

for (id in ["Touch", "Wheel", "Envelope", "Vibrato", "Filter", "Slot", "Echo", "Room", "Boost"])
    Engine.addModuleStateToUserPreset (id);

function onNoteOn()
{
}

function onNoteOff()
{
}

function onController()
{
}

function onTimer()
{
}

function onControl(number, value)
{
}
