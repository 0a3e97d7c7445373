// The script of the module "ScriptVoiceStartModulator": each voice that sounds already makes the next one softer.

reg numHeld = 0;

function onVoiceStart(voiceIndex)
{
    numHeld = Synth.getNumPressedKeys();
    return 1.0 / Math.max (1, numHeld);
}
function onVoiceStop(voiceIndex)
{
	
}
function onController()
{
	
}
function onControl(number, value)
{
	
}
