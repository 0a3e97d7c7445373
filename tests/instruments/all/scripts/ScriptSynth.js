// The script of the module "ScriptSynth": each voice plays an oscillator with an envelope of its own.

const var graph = Engine.createDspNetwork ("sound");

inline function add (path, id)
{
    local node = graph.create (path, id);
    node.setParent (graph, -1);
    return node;
}

// Scripts are also tested where there are no graphs
if (isDefined (graph))
{
    add ("core.oscillator", "oscillator").set ("UseMidi", true);
    add ("core.ramp_envelope", "envelope").getParameterReference ("Ramp Time").setValueAndStoreAsync (20);
    add ("core.mono2stereo", "wide");
}

function onControl(number, value)
{
	
}
