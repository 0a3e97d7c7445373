/*
 * Raises or lowers the gain at transients, which it finds by comparing a fast with a slow
 * envelope. process first lets analyse turn a copy of the block into a control signal in levels,
 * then goes through the block sample by sample and sets dynamicGain from it. Equal envelopes give
 * a control value of 0.5, the middle of dynamicRange and so a gain of 0. Some parameters drive
 * several inner nodes at once, and getSnippetText writes the network down with the values that
 * these mappings give for the defaults.
 */
#include "nodes/meta/TransientDesigner.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/meta/MetaNodes.h"
#include "nodes/meta/Snapshot.h"
#include "nodes/network/DspHelpers.h"

namespace scriptnode::meta
{

namespace transient_designer_impl
{

static const ParameterRange analysisRange { -12.0, 12.0, 0.1 }, attackRange { 0.0, 100.0, 1.0 }, releaseRange { 100.0, 1000.0, 1.0 }, amountRange { -1.0, 1.0, 0.01 },
                            followerRange { 0.0, 1000.0, 0.1, 0.231378 }, compensationRange { -3.0, 3.0, 0.1 }, smoothingRange { 3.0, 10.0, 0.1 },
                            dynamicRange { -18.0, 18.0, 0.1 };
static constexpr auto gainAtRest = 0.0138037;

void instance::initialise (NodeBase& node)
{
    forEach ([&] (auto& gain) { gain.initialise (node); }, analysisGain, compensateGain, dynamicGain);
    initialiseFrame (node);
}

void instance::createParameters (ParameterList& list)
{
    // The ids have to be known before the defaults and targets below can name them, and
    // getSnippetText uses the same ones.
    registerNode (inputHighPass, "input_hp");
    registerNode (analysisGain, "analysis_gain");
    registerNode (pow, "pow");
    registerNode (msDecode, "ms_decode");
    registerNode (mul, "mul");
    registerNode (clear, "clear");
    registerNode (msEncode, "ms_encode");
    registerNode (inputClip, "clip1");
    registerNode (fastFollower, "fast_follower");
    registerNode (slowFollower, "slow_follower");
    registerNode (inverter, "inverter");
    registerNode (ratio, "ratio");
    registerNode (add, "add");
    registerNode (clip, "clip");
    registerNode (peak, "peak");
    registerNode (analysisClear, "analysis_clear");
    registerNode (compensateGain, "compensate_gain");
    registerNode (dynamicGain, "dynamic_gain");

    // These are settings that no parameter of the compound node drives; the driven ones get their
    // defaults through the calls to add below.
    setParameterDefaults ({ { "input_hp.Frequency", 93.9 },
                            { "input_hp.Q", 1.0 },
                            { "input_hp.Gain", 0.0 },
                            { "input_hp.Smoothing", 0.01 },
                            { "input_hp.Mode", 1.0 },
                            { "analysis_gain.Smoothing", 20.0 },
                            { "pow.Value", 1.0 },
                            { "mul.Value", 1.0 },
                            { "clip1.Value", 1.0 },
                            { "fast_follower.Attack", 0.0 },
                            { "inverter.Value", -1.0 },
                            { "add.Value", 0.5 },
                            { "clip.Value", 1.0 },
                            { "compensate_gain.Smoothing", 20.0 },
                            { "dynamic_gain.Gain", gainAtRest } });

    for (const auto* gain : { "analysis_gain", "compensate_gain", "dynamic_gain" })
        for (const auto* property : { ".ResetValue", ".UseResetValue" })
            setNodeProperty (juce::String (gain) + property, 0);

    /** All targets take the position of the parameter in its range. */
    const auto add = [&] (const char* id, const ParameterRange& range, double initial, std::vector<ParameterData> targets)
    {
        addParameter (list, { id, range, initial, [range, targets = std::move (targets)] (double v)
        {
            // Each target maps the position onto its own range: an Attack of 30 out of 100 is 0.3,
            // which followerRange bends to about 5.5 for the slow follower.
            for (const auto& target : targets)
                target (DspHelpers::convertTo0To1 (range, v));
        } });
    };

    auto invertedCompensation = compensationRange;
    // With its ends swapped the range runs from 3 down to -3, so more Transients means less
    // compensation: 0.01 lies at 0.505 and gives 3 - 0.505 * 6 = -0.03.
    std::swap (invertedCompensation.start, invertedCompensation.end);

    // Here add is the lambda above, which hides the member of that name.
    add ("Analysis Gain", analysisRange, 2.0, { getParameter ("analysis_gain.Gain", analysisRange) });
    add ("Attack", attackRange, 30.0, { getParameter ("slow_follower.Attack", followerRange) });
    // Both followers share one release, so their settings differ only in the attack.
    add ("Release", releaseRange, 689.0, { getParameter ("fast_follower.Release", followerRange), getParameter ("slow_follower.Release", followerRange) });
    add ("Transients", amountRange, 0.01, { getParameter ("ratio.Value", amountRange), getParameter ("compensate_gain.Gain", invertedCompensation),
                                            getParameter ("dynamic_gain.Smoothing", smoothingRange) });
}

//==============================================================================
void instance::prepare (const PrepareSpecs& specs)
{
    spareChannel.resize (static_cast<size_t> (specs.blockSize));
    // Channels 0 and 1 carry the fast envelope and later the result, 2 and 3 the slow one.
    levels.setSize (4, specs.blockSize);
    dynamicGain.setGain (gainAtRest);       // and not where the last sound has left it

    forEach ([&] (auto& n) { n.prepare (inStereo (specs)); }, inputHighPass, analysisGain, pow, mul, clear, inputClip, fastFollower, slowFollower, inverter, ratio, add, clip, dynamicGain);
}

void instance::reset() noexcept
{
    forEach ([] (auto& n) { n.reset(); }, inputHighPass, analysisGain, fastFollower, slowFollower, dynamicGain);
}

/** Leaves in the first two channels of `levels` how loud the gain should be. */
void instance::analyse (const ProcessData& input) noexcept
{
    const auto process = [&] (int firstChannel, int numChannels, auto&... nodes)
    {
        // Adding firstChannel to the array of pointers makes a block that starts at that channel
        // of levels, without copying. The nodes may write samples through it but must leave the
        // pointers alone.
        ProcessData block { const_cast<float**> (levels.getArrayOfWritePointers()) + firstChannel, numChannels, input.size };
        forEach ([&] (auto& n) { n.process (block); }, nodes...);
    };

    // Works on a copy, because process still needs the input untouched for dynamicGain. The input
    // must have two channels, which StereoBlock sees to.
    for (int c = 0; c < 2; ++c)
        levels.copyFrom (c, 0, input.data[c], input.size);

    process (0, 2, inputHighPass, analysisGain, pow, msDecode);
    process (0, 1, mul);
    // With the second channel cleared between msDecode and msEncode, only the first one shapes
    // what follows, which makes the analysis mono.
    process (1, 1, clear);
    process (0, 2, msEncode, inputClip);

    // Both followers have to start from the same clipped signal, so it is copied before
    // fastFollower overwrites it.
    for (int c = 0; c < 2; ++c)
        levels.copyFrom (c + 2, 0, levels, c, 0, input.size);

    process (0, 2, fastFollower);
    // The inverter multiplies by -1, so that the addition below gives fast minus slow.
    process (2, 2, slowFollower, inverter);

    for (int c = 0; c < 2; ++c)
        levels.addFrom (c, 0, levels, c + 2, 0, input.size);

    // With fast at 0.6, slow at 0.2 and a ratio of 0.5 this gives 0.4 * 0.5 + 0.5 = 0.7, and clip
    // holds the result within -1 to 1. A negative ratio turns the effect round and lowers the gain
    // at an attack.
    process (0, 2, ratio, add, clip);
}

void instance::process (ProcessData& data) noexcept
{
    StereoBlock block (data, spareChannel);
    analyse (block);

    for (BlockPieces pieces (block); pieces.getNumLeft() > 0;)
    {
        // One level serves both channels, so they get the same gain. The 0 here and the clip at 1
        // keep it within 0 to 1. The position has to be read before play moves it on.
        const auto level = juce::jmax (0.0f, levels.getSample (0, pieces.getPosition()), levels.getSample (1, pieces.getPosition()));
        // A level of 0.7 becomes -18 + 0.7 * 36 = 7.2.
        dynamicGain.setGain (DspHelpers::convertFrom0To1 (dynamicRange, level));
        pieces.play (1, [this] (ProcessData& sample) { dynamicGain.process (sample); });
    }
}

//==============================================================================
juce::String instance::getSnippetText() const
{
    using namespace snapshot;

    const auto createOp = [] (const char* path, const char* id, double value, int numChannels = 2)
    {
        return Node (path, id, numChannels).set (PropertyIds::Folded, numChannels == 2).parameter ("Value", unit, value);
    };

    const auto createGain = [] (const char* id, const ParameterRange& range, double gain, double smoothing)
    {
        return Node ("core.gain", id).parameter ("Gain", range, gain).parameter ("Smoothing", milliseconds, smoothing).property ("ResetValue", 0.0).property ("UseResetValue", 0.0);
    };

    const auto createFollower = [] (const char* id, double attack)
    {
        // The same range as followerRange, whose 0.231378 is the exponent that puts 50 at the
        // middle: 0.05 to that power is 0.5.
        const auto range = rangeWithCentre (0.0, 1000.0, 0.1, 50.0);
        // This release follows from the default of Release: 689 lies at 589 / 900, about 0.654, of
        // its range, and this range turns that into about 160.
        return Node ("dynamics.envelope_follower", id).parameter ("Attack", range, attack).parameter ("Release", range, 160.03489337645206);
    };

    const auto highPass = Node ("filters.one_pole", "input_hp").set (PropertyIds::Folded, true)
                                                               .parameter ("Frequency", rangeWithCentre (20.0, 20000.0, 0.1, 1000.0), 93.9)
                                                               .parameter ("Q", rangeWithCentre (0.3, 9.9, 0.1, 1.0), 1.0)
                                                               .parameter ("Gain", dynamicRange, 0.0)
                                                               .parameter ("Smoothing", rangeWithCentre (0.0, 1.0, 0.01, 0.1), 0.01)
                                                               .parameter ("Mode", { 0.0, 1.0, 1.0 }, 1.0);

    // A split gives both chains the same input and adds their outputs, as analyse does with its
    // two pairs of channels.
    const auto envelopes = Node ("container.split", "split").contains ({
        Node ("container.chain", "fast_envelope").contains ({ createFollower ("fast_follower", 0.0) }),
        Node ("container.chain", "slow_envelope").contains ({ createFollower ("slow_follower", 5.497352412065328), Node ("math.mul", "inverter").parameter ("Value", amountRange, -1.0) }) });

    // The nodes stand in the order in which analyse runs them. After that peak hands the result on
    // to the gain, and analysis_clear silences the chain, so that the analysis isn't heard in the
    // sum with the signal.
    const auto analysis = Node ("container.chain", "analysis").contains ({
        highPass,
        createGain ("analysis_gain", analysisRange, 2.0, 20.0),
        createOp ("math.pow", "pow", 1.0),
        Node ("routing.ms_decode", "ms_decode").set (PropertyIds::Folded, true),
        Node ("container.multi", "convert_to_mono").set (PropertyIds::Folded, true).contains ({ createOp ("math.mul", "mul", 1.0, 1), createOp ("math.clear", "clear", 0.0, 1) }),
        Node ("routing.ms_encode", "ms_encode").set (PropertyIds::Folded, true),
        createOp ("math.clip", "clip1", 1.0),
        envelopes,
        Node ("math.mul", "ratio").set (PropertyIds::Folded, true).parameter ("Value", amountRange, 0.010000000000000009),
        createOp ("math.add", "add", 0.5),
        createOp ("math.clip", "clip", 1.0),
        Node ("core.peak", "peak").modulates ({ "dynamic_gain", "Gain", dynamicRange }),
        createOp ("math.clear", "analysis_clear", 0.0) });

    // The smoothing of 6.535 belongs to the default of Transients: 3 + 0.505 * 7.
    const auto signal = Node ("container.chain", "signal").contains ({
        createGain ("compensate_gain", { -6.0, 6.0, 0.1 }, -0.03000000000000025, 20.0).set (PropertyIds::Bypassed, true),
        Node ("core.gain", "dynamic_gain").parameter ("Gain", dynamicRange, 0.0).isModulated().parameter ("Smoothing", milliseconds, 6.535).property ("ResetValue", 0.0).property ("UseResetValue", 0.0) });

    return Node ("container.frame2_block", "transient_designer")
        .set (PropertyIds::ShowParameters, true)
        .contains ({ Node ("container.split", "spolitter").contains ({ analysis, signal }) })
        .parameter ("Analysis Gain", analysisRange, 2.0, { { "analysis_gain", "Gain", analysisRange } })
        .parameter ("Attack", attackRange, 30.0, { { "slow_follower", "Attack", followerRange } })
        .parameter ("Release", releaseRange, 689.0, { { "fast_follower", "Release", followerRange }, { "slow_follower", "Release", followerRange } })
        .parameter ("Transients", amountRange, 0.010000000000000009, { { "ratio", "Value", amountRange },
                                                                       { "compensate_gain", "Gain", compensationRange, "SetValue", "Identity", true },
                                                                       { "dynamic_gain", "Smoothing", smoothingRange } })
        .getText();
}

} // namespace transient_designer_impl

NodeForms getTransientDesigner()    { return makeForms<transient_designer_impl::instance, void, BypassTime::Fixed>(); }

} // namespace scriptnode::meta
