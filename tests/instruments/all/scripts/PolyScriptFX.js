// The script of the module "PolyScriptFX": a gain for each voice, as a node and as a program.

const var graph = Engine.createDspNetwork ("voices");

inline function addProgram (code)
{
    local node = graph.create ("core.jit", "program");
    node.setParent (graph, -1);
    node.set ("Code", code);
    node.getParameterReference ("Gain").setValueAndStoreAsync (1);
}

// Scripts are also tested where there are no graphs
if (isDefined (graph))
{
    graph.create ("core.gain", "gain").setParent (graph, -1);
    addProgram ("float gain = 0.0f; void setGain (double g) { gain = (float)g; } float processSample (float x) { return x * gain; }");
}

function onControl()
{
	
}
