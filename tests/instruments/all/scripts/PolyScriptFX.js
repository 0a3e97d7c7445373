// The script of the module "PolyScriptFX": a gain for each voice.

const var graph = Engine.createDspNetwork ("voices");

// Scripts are also tested where there are no graphs
if (isDefined (graph))
    graph.create ("core.gain", "gain").setParent (graph, -1);

function onControl()
{
	
}
