/*  The script of the module "Dampers": the noises of keys and dampers. This sampler's own notes start when a key comes up: the
    longer it was held, the less the tine still swings, and the softer the damper lands. While the pedal is down the dampers wait
    for it. */

const var strength = Engine.createMidiList();      // of the last stroke of each key
const var waiting = Engine.createMidiList();       // 1 for keys that came up while the pedal was down
const var startTimes = [];

reg pedalIsDown = false;
reg key = 0;

const var lowestKey = 28;                           // its noise, played low, is that of the pedal

for (i = 0; i < 128; i++)
    startTimes.push (0.0);

inline function play (number, velocity)
{
    Synth.noteOffDelayedByEventId (Synth.playNote (number, Math.range (velocity, 1, 127)), 9600);
}

inline function landDamper (number)
{
    local heldFor = Engine.getUptime() - startTimes[number];
    local fadeTime = 3.0 * Math.pow (2.0, (40 - number) / 20.0);    // seconds until a third is left of the swing
    play (number, parseInt (strength.getValue (number) * (0.2 + 0.8 * Math.exp (-heldFor / fadeTime))));
}

inline function movePedal (isDown)
{
    if (isDown == pedalIsDown)
        return;

    pedalIsDown = isDown;
    play (lowestKey - 12, isDown ? 40 : 28);

    if (! isDown)
    {
        for (key = 0; key < 128; key++)
        {
            if (waiting.getValue (key) > 0)
                landDamper (key);
        }

        waiting.fill (0);
    }
}

//==============================================================================
function onNoteOn()
{
    strength.setValue (Message.getNoteNumber(), Message.getVelocity());
    startTimes[Message.getNoteNumber()] = Engine.getUptime();
    Message.ignoreEvent (true);
}

function onNoteOff()
{
    if (pedalIsDown)
        waiting.setValue (Message.getNoteNumber(), 1);
    else
        landDamper (Message.getNoteNumber());

    Message.ignoreEvent (true);
}

function onController()
{
    if (Message.getControllerNumber() == 64)
        movePedal (Message.getControllerValue() >= 64);

    if (Message.getControllerNumber() == 120 || Message.getControllerNumber() == 123)
        waiting.fill (0);    // a panic button: no damper lands later
}

function onTimer() {}
function onControl(number, value) {}
