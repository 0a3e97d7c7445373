// The script of the module "ScriptFX": a gain that a knob turns, ready for any number of channels.

const var gain = Content.addKnob ("Gain", 0, 0);
gain.set ("defaultValue", 0.8);
reg factor = 0.8;
reg i = 0;

function prepareToPlay(sampleRate, blockSize)
{
    factor = gain.getValue();
}
function processBlock(channels)
{
    for (i = 0; i < channels.length; i++)
        channels[i] *= factor;
}
function onControl(number, value)
{
    factor = value;
}
