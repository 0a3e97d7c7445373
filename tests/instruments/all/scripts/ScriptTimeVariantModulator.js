// The script of the module "ScriptTimeVariantModulator": a slow swell that begins anew with each note.

reg level = 0.0;
reg step = 0.001;
reg i = 0;

function prepareToPlay(sampleRate, samplesPerBlock)
{
    step = 8.0 / sampleRate;
}
function processBlock(buffer)
{
    for (i = 0; i < buffer.length; i++)
    {
        level = Math.min (1.0, level + step);
        buffer[i] = level;
    }
}
function onNoteOn()
{
    level = 0.5;
}
function onNoteOff()
{
	
}
function onController()
{
	
}
function onControl(number, value)
{
	
}
