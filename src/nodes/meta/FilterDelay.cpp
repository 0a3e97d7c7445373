/*
 * Runs an echo whose feedback loop is closed sample by sample, and describes the same network as
 * text for a graph. initialise has to run before createParameters, which needs the link stored
 * there. In processPart the input passes the channel matrices and the gain, then each sample goes
 * through receive, band-pass and delay, and the result is both the output and, once limited, what
 * is sent back. getSnippetText repeats the ids, ranges and defaults, so a change to one of them
 * has to be made in both places.
 */
#include "nodes/meta/FilterDelay.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/meta/MetaNodes.h"
#include "nodes/meta/Snapshot.h"
#include "nodes/network/DspHelpers.h"

namespace scriptnode::meta
{

namespace filter_delay_impl
{

static constexpr auto echoFadeTime = 598.0;    // samples

// The fourth number, where there is one, bends the range: 5.42227 puts -12 halfway between -100
// and 0, and 0.30103 puts 100 halfway between 0 and 1000.
static const ParameterRange echoInputRange { -100.0, 0.0, 0.1, 5.42227 }, echoNotesRange { 1.0, 16.0, 1.0 }, echoCutOffRange { 20.0, 20000.0, 0.1 },
                     echoTimeRange { 0.0, 1000.0, 0.1, 0.30103 };

/** The stored form of a matrix that sends the two channels there. */
static juce::String createRouting (int first, int second)
{
    return compressValueTree ({ "RoutingMatrix", { { "NumSourceChannels", 2 }, { "Channel0", first }, { "Send0", -1 }, { "Channel1", second }, { "Send1", -1 } } });
}

/** A matrix that is on while the channel parameter lies within its range. */
struct ChannelChoice
{
    const char* id;
    double start;
    int first, second;

    // Each range is 1 wide, so left_only covers 0 to 1, stereo 1 to 2 and right_only 2 to 3.
    ParameterRange getRange() const    { return { start, start + 1.0, 0.5 }; }
};

static constexpr ChannelChoice channelChoices[] { { "left_only", 0.0, 0, -1 }, { "stereo", 1.0, 0, 1 }, { "right_only", 2.0, -1, 1 } };

void instance::SwitchedMatrix::createParameters (ParameterList& list)
{
    list.add ({ "Bypassed", { 0.0, 1.0 }, 0.0, [this] (double v) { isOff = v > 0.5; } });
    Matrix::createParameters (list);
}

void instance::SwitchedMatrix::process (ProcessData& block) noexcept
{
    // A matrix that is off leaves the block as it is, so the three can run one after the other.
    if (! isOff)
        Matrix::process (block);
}

//==============================================================================
void instance::initialise (NodeBase& node)
{
    forEach ([&] (auto& n) { n.initialise (node); }, leftOnly, stereo, rightOnly, tempo, gain, feedbackOut, bandpass, delay, feedbackIn);
    initialiseFrame (node);
    link = &node.getLink();
}

void instance::createParameters (ParameterList& list)
{
    // The ids given here are the keys for the defaults, properties and getParameter calls below,
    // so registration comes first.
    registerNode (leftOnly, "left_only");
    registerNode (stereo, "stereo");
    registerNode (rightOnly, "right_only");
    registerNode (tempo, "tempo_sync2");
    registerNode (gain, "gain2");
    registerNode (feedbackOut, "dly_fb_out");
    registerNode (bandpass, "width_bandpass");
    registerNode (delay, "fix_delay");
    registerNode (feedbackIn, "dly_fb_in");

    setParameterDefault ("tempo_sync2.Tempo", 11.0);    // 1/16
    setParameterDefault ("gain2.Smoothing", 20.0);
    setParameterDefault ("width_bandpass.Smoothing", 0.0);
    setParameterDefault ("fix_delay.DelayTime", 500.0);

    for (const auto& choice : channelChoices)
        setNodeProperty (choice.id + juce::String (".EmbeddedData"), createRouting (choice.first, choice.second));

    setNodeProperty ("gain2.ResetValue", "0");
    setNodeProperty ("gain2.UseResetValue", "0");
    setNodeProperty ("dly_fb_out.AddToSignal", "1");
    setNodeProperty ("dly_fb_in.Connection", "dly_fb_out");

    std::vector<ParameterData> switches;

    for (const auto& choice : channelChoices)
        switches.push_back (getParameter (choice.id + juce::String (".Bypassed"), choice.getRange()));

    // The initial 1.46 lies in the range of stereo, and 2.999 keeps the upper end inside that of
    // right_only. The lambda owns a copy of switches, as the local vector ends with this method.
    addParameter (list, { "Channel", { 0.0, 2.999, 0.01 }, 1.46, [switches] (double v)
    {
        for (const auto& bypass : switches)
            bypass.setBypass (v);
    } });

    const auto connect = [this] (const char* id, const ParameterRange& range)
    {
        // Passes v on unconverted, so it fits only parameters that run from 0 to 1 themselves; the
        // target maps that onto the range given here.
        return [target = getParameter (id, range)] (double v) { target (v); };
    };

    const ParameterRange unit { 0.0, 1.0, 0.01 };
    addParameter (list, { "Feedback", unit, 0.41, connect ("dly_fb_out.Feedback", unit) });

    addParameter (list, { "Time", echoNotesRange, 4.0, [multiplier = getParameter ("tempo_sync2.Multiplier", echoNotesRange)] (double v)
    {
        // Time runs from 1 to 16 and has to be converted first: 4 becomes 3 / 15 = 0.2.
        multiplier (DspHelpers::convertTo0To1 (echoNotesRange, v));
    } });

    ParameterData frequency ("Frequency", unit, 0.44, connect ("width_bandpass.Frequency", echoCutOffRange));
    // The glide gets the parameter before it goes into the list, and link has to be set by now.
    frequencyGlide.add (frequency, *link);
    addParameter (list, frequency);

    addParameter (list, { "Width", unit, 0.58, connect ("width_bandpass.Width", unit) });
    addParameter (list, { "Input", unit, 1.0, connect ("gain2.Gain", echoInputRange) });
}

//==============================================================================
void instance::prepare (const PrepareSpecs& specs)
{
    // StereoBlock shortens a mono block to the length of this vector, so it has to hold a full
    // block.
    spareChannel.resize (static_cast<size_t> (specs.blockSize));

    forEach ([&] (auto& n) { n.prepare (inStereo (specs)); }, leftOnly, stereo, rightOnly, tempo, gain, feedbackOut, bandpass, delay, feedbackIn);
    delay.setFadeTime (echoFadeTime);
    // The glide gets the original specs, as process hands it the original data and not the stereo
    // block.
    frequencyGlide.prepare (specs);
}

void instance::reset() noexcept
{
    forEach ([] (auto& n) { n.reset(); }, gain, feedbackOut, bandpass, delay);
    frequencyGlide.reset();
}

void instance::process (ProcessData& data) noexcept
{
    frequencyGlide.process (data, [this] (ProcessData& part) { processPart (part); });
}

void instance::processPart (ProcessData& data) noexcept
{
    StereoBlock block (data, spareChannel);
    forEach ([&] (auto& matrix) { matrix.process (block); }, leftOnly, stereo, rightOnly);

    // The time is read only when tempo reports a value; otherwise the delay keeps the one it has.
    if (double milliseconds; tempo.checkModulationValue (milliseconds))
        delay.setDelayTime (milliseconds);

    gain.process (block);

    std::array<float, 2> samples;
    // The frame points at samples, so each node changes the same two numbers in place.
    FrameBlock frame (samples.data(), 2);

    // One sample at a time, so that what feedbackIn sends can come back through feedbackOut at the
    // next sample and not a block later.
    for (int i = 0; i < block.size; ++i)
    {
        samples = { block.data[0][i], block.data[1][i] };
        forEach ([&] (auto& n) { n.process (frame); }, feedbackOut, bandpass, delay);

        block.data[0][i] = samples[0];
        block.data[1][i] = samples[1];

        // With much resonance each repeat is louder than the one before
        for (auto& sample : samples)
            sample = std::isfinite (sample) ? juce::jlimit (-8.0f, 8.0f, sample) : 0.0f;

        // Only the way back is limited: a sample of 11 goes out as 11 but returns as 8, and a NaN
        // or infinity returns as 0.
        feedbackIn.process (frame);
    }
}

//==============================================================================
juce::String instance::getSnippetText() const
{
    using namespace snapshot;

    std::vector<Node> nodes;
    std::vector<Connection> switches;

    for (const auto& choice : channelChoices)
    {
        // At the default of 1.46 only stereo is on, so the other two are stored as bypassed.
        nodes.push_back (Node ("routing.matrix", choice.id).set (PropertyIds::DynamicBypass, "filter_delay.Channel")
                                                           .set (PropertyIds::Folded, true)
                                                           .set (PropertyIds::Bypassed, choice.start != 1.0)
                                                           .property ("EmbeddedData", createRouting (choice.first, choice.second)));
        switches.push_back ({ choice.id, "Bypassed", choice.getRange() });
    }

    nodes.push_back (Node ("core.tempo_sync", "tempo_sync2").parameter ("Tempo", { 0.0, 18.0, 1.0 }, 11.0)
                                                            .parameter ("Multiplier", echoNotesRange, 4.0)
                                                            .modulates ({ "fix_delay", "DelayTime", echoTimeRange }));
    nodes.push_back (Node ("core.gain", "gain2").parameter ("Gain", echoInputRange, 0.0)
                                                .parameter ("Smoothing", milliseconds, 20.0)
                                                .property ("ResetValue", "0")
                                                .property ("UseResetValue", "0"));
    // The order is that of the loop in processPart. 8811.2 is where the default of Frequency
    // lands: 20 + 0.44 * 19980.
    nodes.push_back (Node ("container.frame2_block", "frame2_block2").contains ({
        Node ("routing.receive", "dly_fb_out").parameter ("Feedback", unit, 0.41).property ("AddToSignal", "1"),
        Node ("meta.width_bandpass", "width_bandpass").parameter ("Frequency", echoCutOffRange, 8811.2).parameter ("Width", unit, 0.58).parameter ("Smoothing", unit, 0.0),
        Node ("core.fix_delay", "fix_delay").parameter ("DelayTime", echoTimeRange, 500.0).isModulated().parameter ("FadeTime", { 0.0, 1024.0, 1.0 }, echoFadeTime),
        Node ("routing.send", "dly_fb_in").property ("Connection", "dly_fb_out") }));

    return Node ("container.chain", "filter_delay")
        .set (PropertyIds::ShowParameters, true)
        .set (PropertyIds::FreezedPath, "meta.filter_delay")
        .set (PropertyIds::FreezedId, "filter_delay")
        .contains (nodes)
        .parameter ("Channel", { 0.0, 2.999, 0.01 }, 1.46, switches)
        .parameter ("Feedback", unit, 0.41, { { "dly_fb_out", "Feedback", unit } })
        .parameter ("Time", echoNotesRange, 4.0, { { "tempo_sync2", "Multiplier", echoNotesRange } })
        .parameter ("Frequency", unit, 0.44, { { "width_bandpass", "Frequency", echoCutOffRange } })
        .parameter ("Width", unit, 0.58, { { "width_bandpass", "Width", unit } })
        .parameter ("Input", unit, 1.0, { { "gain2", "Gain", echoInputRange } })
        .getText();
}

} // namespace filter_delay_impl

NodeForms getFilterDelay()    { return makeForms<filter_delay_impl::instance, void, BypassTime::Fixed>(); }

} // namespace scriptnode::meta
