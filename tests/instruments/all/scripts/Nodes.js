// The script of the module "Nodes": an effect whose signal graph holds every node once. They all work, and nobody hears them.

const var graph = Engine.createDspNetwork ("nodes");

const var paths =
[
    "container.split", "container.multi", "container.modchain", "container.midichain", "container.frame1_block", "container.frame2_block",
    "container.framex_block", "container.oversample2x", "container.oversample4x", "container.oversample8x", "container.oversample16x",
    "container.fix8_block", "container.fix16_block", "container.fix32_block", "container.fix64_block", "container.fix128_block", "container.fix256_block",

    "core.seq", "core.ramp", "core.mono2stereo", "core.table", "core.fix_delay", "core.file_player", "core.orva_mod", "core.fm", "core.oscillator",
    "core.ramp_envelope", "core.gain", "core.peak", "core.tempo_sync", "core.timer", "core.midi", "core.smoother",
    "core.jit", "core.simple_jit", "core.soul",

    "analyse.fft", "analyse.oscilloscope",

    "fx.sampleandhold", "fx.bitcrush", "fx.haas", "fx.phase_delay", "fx.reverb",

    "routing.send", "routing.receive", "routing.ms_encode", "routing.ms_decode", "routing.matrix",

    "filters.one_pole", "filters.svf", "filters.svf_eq", "filters.biquad", "filters.ladder", "filters.ring_mod", "filters.moog", "filters.allpass",
    "filters.linkwitzriley", "filters.convolution", "filters.fir",

    "stk.delay_a", "stk.delay_l", "stk.jc_rev", "stk.prc_rev", "stk.chorus", "stk.formswep", "stk.plucked", "stk.guitar",

    "meta.width_bandpass", "meta.filter_delay", "meta.tremolo", "meta.transient_designer",

    "dynamics.gate", "dynamics.comp", "dynamics.limiter", "dynamics.envelope_follower",

    // Roots and powers need what isn't below 0
    "math.abs", "math.pow", "math.sqrt", "math.add", "math.clip", "math.div", "math.mul", "math.pi", "math.sig2mod", "math.sin", "math.square",
    "math.sub", "math.tanh"
];

inline function add (path, id, parent)
{
    local node = graph.create (path, id);
    node.setParent (parent, -1);
    return node;
}

inline function addAll()
{
    local both = add ("container.split", "both", graph);
    local direct = add ("container.chain", "direct", both);
    local all = add ("container.chain", "all", both);

    // With ids of their own, so that another compilation finds them
    for (path in paths)
        add (path, path.split (".")[1], all);

    add ("math.clear", "silence", all);
}

// Scripts are also tested where there are no graphs
if (isDefined (graph))
    addAll();

function prepareToPlay(sampleRate, blockSize)
{
	
}
function processBlock(channels)
{
	
}
function onControl(number, value)
{
	
}
