// The script of the module "ScriptFX": a ladder filter that a knob turns, and a gain for any number of channels.

const var filter = Libraries.load ("core").createModule ("moog");
const var frequency = Content.addKnob ("Frequency", 0, 0);
frequency.set ("min", 100);
frequency.set ("max", 20000);
frequency.set ("defaultValue", 12000);
reg i = 0;

function prepareToPlay(sampleRate, blockSize)
{
    filter.prepareToPlay (sampleRate, blockSize);
    filter.setParameter (0, frequency.getValue());
}
function processBlock(channels)
{
    filter >> channels;

    for (i = 0; i < channels.length; i++)
        channels[i] *= 0.9;
}
function onControl(number, value)
{
    filter.setParameter (0, value);
}
