#include "nodes/NodeFactories.h"
#include "nodes/compiled/CompiledNodes.h"
#include "nodes/core/CoreNodes.h"
#include "nodes/patch/PatchNodes.h"

namespace scriptnode
{

const NodeFactory& getCoreFactory()
{
    using namespace core;

    static const NodeFactory factory ("core", std::to_array<NodeFactory::Row> ({
        { "soul", getSoul },
        { "seq", getSequencer },
        { "ramp", getRamp },
        { "jit", getJit },
        { "simple_jit", getSimpleJit },
        { "mono2stereo", getMonoToStereo },
        { "table", getTable },
        { "fix_delay", getFixDelay },
        { "file_player", getFilePlayer },
        { "orva_mod", getSynthModulation },
        { "fm", getFm },
        { "oscillator", getOscillator },
        { "ramp_envelope", getRampEnvelope },
        { "gain", getGain },
        { "peak", getPeak },
        { "tempo_sync", getTempoSync },
        { "timer", getTimer },
        { "midi", getMidiSource },
        { "smoother", getSmoother } }));

    return factory;
}

} // namespace scriptnode
