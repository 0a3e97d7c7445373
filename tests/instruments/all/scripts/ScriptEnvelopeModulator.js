// The script of the module "ScriptEnvelopeModulator": a slow ramp that begins and ends with the note.

const var graph = Engine.createDspNetwork ("ramps");

inline function add (path, id)
{
    local node = graph.create (path, id);
    node.setParent (graph, -1);
    return node;
}

// Scripts are also tested where there are no graphs
if (isDefined (graph))
{
    add ("core.ramp", "ramp");
    add ("core.ramp_envelope", "rise").getParameterReference ("Ramp Time").setValueAndStoreAsync (50);
}

function onControl(number, value)
{
	
}
