#include "nodes/meta/Tremolo.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/meta/MetaNodes.h"
#include "nodes/meta/Snapshot.h"

namespace scriptnode::meta
{

namespace tremolo_impl
{

static constexpr int controlStep = 8;
static const ParameterRange speedRange { 0.1, 12.0, 0.1, 0.229905 }, gainRange { -100.0, 0.0, 0.1, 11.0 }, amountRange { 0.0, 1.0, 0.01 };
static constexpr auto gainAtRest = -6.10691;       // in the middle of the sine, where it begins

void instance::initialise (NodeBase& node)
{
    forEach ([&] (auto& n) { n.initialise (node); }, oscillator, monoGain, leftGain, rightGain);
    initialiseFrame (node);
}

void instance::createParameters (ParameterList& list)
{
    registerNode (mul, "mul");
    registerNode (oscillator, "oscillator");
    registerNode (stereoTremolo, "stereo_tremolo");
    registerNode (stereoToModulation, "sig2mod");
    registerNode (stereoPeak, "peak");
    registerNode (monoTremolo, "mono_tremolo");
    registerNode (monoToModulation, "sig2mod1");
    registerNode (monoPeak, "peak1");
    registerNode (monoGain, "mono_gain");
    registerNode (leftGain, "left_gain");
    registerNode (rightGain, "right_gain");

    setParameterDefaults ({ { "mul.Value", 4.04 },
                            { "oscillator.Mode", 0.0 },
                            { "oscillator.Frequency", 7.26824 },
                            { "oscillator.Freq Ratio", 1.0 },
                            { "stereo_tremolo.Value", 0.0 },
                            { "mono_tremolo.Value", 0.0 },
                            { "mono_gain.Gain", gainAtRest },
                            { "mono_gain.Smoothing", 20.0 },
                            { "left_gain.Gain", gainAtRest },
                            { "left_gain.Smoothing", 40.0 },
                            { "right_gain.Gain", gainAtRest },
                            { "right_gain.Smoothing", 29.0 } });

    setNodeProperty ("oscillator.UseMidi", false);

    for (const auto* gain : { "mono_gain", "left_gain", "right_gain" })
        for (const auto* property : { ".ResetValue", ".UseResetValue" })
            setNodeProperty (juce::String (gain) + property, 0);

    addParameter (list, { "Frequency", amountRange, 0.89, getParameter ("oscillator.Frequency", speedRange) });

    auto& monoDepth = getCombinedParameter ("mono_tremolo.Value", amountRange, "SetValue");
    getCombinedParameter ("mono_tremolo.Value", amountRange, "Multiply");

    addParameter (list, { "Stereo Amount", amountRange, 0.0, [&monoDepth, stereoDepth = getParameter ("stereo_tremolo.Value", amountRange)] (double v)
    {
        stereoDepth (v);
        monoDepth.multiply (1.0 - v);
    } });

    addParameter (list, { "Mono Amount", amountRange, 0.0, [&monoDepth] (double v) { monoDepth.setValue (v); } });
}

//==============================================================================
void instance::prepare (const PrepareSpecs& specs)
{
    const PrepareSpecs controlSpecs { 1, specs.blockSize / controlStep + 1, specs.sampleRate / controlStep, specs.voiceIndex };
    control.setSize (2, controlSpecs.blockSize);
    spareChannel.resize (static_cast<size_t> (specs.blockSize));

    forEach ([&] (auto& n) { n.prepare (controlSpecs); }, oscillator, stereoTremolo, stereoToModulation, monoTremolo, monoToModulation);

    // Not where the last sound has left them
    forEach ([] (auto& gain) { gain.setGain (gainAtRest); }, monoGain, leftGain, rightGain);
    forEach ([&] (auto& n) { n.prepare (specs); }, mul, monoGain, leftGain, rightGain);
}

void instance::reset() noexcept
{
    samplesUntilControl = 0;
    forEach ([] (auto& n) { n.reset(); }, oscillator, stereoPeak, monoPeak, monoGain, leftGain, rightGain);
}

/** Each piece has one level. In much longer ones the sine would be lost. */
void instance::process (ProcessData& data) noexcept
{
    constexpr auto longestPiece = 512;

    for (BlockPieces pieces (data); pieces.getNumLeft() > 0;)
        pieces.play (juce::jmin (longestPiece, pieces.getNumLeft()), [this] (ProcessData& piece) { processPiece (piece); });
}

/** Blocks of any length make the sine neither faster nor slower. */
int instance::countControlSamples (int numSamples) noexcept
{
    const auto numControlSamples = (numSamples - samplesUntilControl + controlStep - 1) / controlStep;
    samplesUntilControl += numControlSamples * controlStep - numSamples;
    return numControlSamples;
}

void instance::processPiece (ProcessData& piece) noexcept
{
    StereoBlock block (piece, spareChannel);
    mul.process (block);

    if (const auto numControlSamples = countControlSamples (block.size); numControlSamples > 0)
        moveGains (juce::jmin (numControlSamples, control.getNumSamples()));

    monoGain.process (block);

    ProcessData left { block.data, 1, block.size }, right { block.data + 1, 1, block.size };
    leftGain.process (left);
    rightGain.process (right);
}

void instance::moveGains (int numControlSamples) noexcept
{
    auto* const* channels = const_cast<float**> (control.getArrayOfWritePointers());
    ProcessData stereo { const_cast<float**> (channels), 1, numControlSamples }, mono { const_cast<float**> (channels) + 1, 1, numControlSamples };

    stereo.clear();
    oscillator.process (stereo);
    juce::FloatVectorOperations::copy (mono.data[0], stereo.data[0], numControlSamples);

    const auto getPeak = [] (ProcessData& sine, auto& depth, auto& toModulation, core::peak& peak)
    {
        auto value = 0.0;
        forEach ([&] (auto& n) { n.process (sine); }, depth, toModulation, peak);
        peak.checkModulationValue (value);
        return juce::jlimit (0.0, 1.0, value);
    };

    const auto position = getPeak (stereo, stereoTremolo, stereoToModulation, stereoPeak);
    leftGain.setGain (gainRange.convertFrom0to1 (position));
    rightGain.setGain (gainRange.convertFrom0to1 (1.0 - position));
    monoGain.setGain (gainRange.convertFrom0to1 (getPeak (mono, monoTremolo, monoToModulation, monoPeak)));
}

//==============================================================================
juce::String instance::getSnippetText() const
{
    using namespace snapshot;

    const auto createGain = [] (const char* id, int numChannels, double gain, double smoothing)
    {
        return Node ("core.gain", id, numChannels).parameter ("Gain", decibels, gain)
                                                  .isModulated()
                                                  .parameter ("Smoothing", milliseconds, smoothing)
                                                  .property ("ResetValue", 0)
                                                  .property ("UseResetValue", 0);
    };

    const auto createBranch = [] (const char* id, const char* depth, const char* toModulation, const Node& peak)
    {
        return Node ("container.chain", id).contains ({ Node ("math.mul", depth).parameter ("Value", unit, 0.0),
                                                        Node ("math.sig2mod", toModulation).parameter ("Value", unit, 0.0),
                                                        peak });
    };

    const auto sine = Node ("core.oscillator", "oscillator").parameter ("Mode", { 0.0, 3.0, 1.0 }, 0.0)
                                                            .parameter ("Frequency", speedRange, 7.268240815937985)
                                                            .parameter ("Freq Ratio", { 1.0, 16.0, 1.0 }, 1.0)
                                                            .property ("UseMidi", false);

    const auto branches = Node ("container.split", "split").contains ({
        createBranch ("stereo_ctrl", "stereo_tremolo", "sig2mod", Node ("core.peak", "peak").set (PropertyIds::Folded, true)
                                                                                            .modulates ({ "left_gain", "Gain", gainRange })
                                                                                            .modulates ({ "right_gain", "Gain", gainRange, {}, {}, true })),
        createBranch ("mono_ctrl", "mono_tremolo", "sig2mod1", Node ("core.peak", "peak1").set (PropertyIds::Folded, true)
                                                                                          .modulates ({ "mono_gain", "Gain", gainRange })) });

    return Node ("container.chain", "tremolo")
        .set (PropertyIds::ShowParameters, true)
        .set (PropertyIds::Bypassed, true)
        .set (PropertyIds::FreezedPath, "custom.tremolo")
        .contains ({ Node ("math.mul", "mul").parameter ("Value", { 0.0, 5.0, 0.01 }, 4.04),
                     Node ("container.modchain", "modchain").contains ({ sine, branches }),
                     createGain ("mono_gain", 2, -6.106908933829374, 20.0),
                     Node ("container.multi", "multi").contains ({ createGain ("left_gain", 1, -0.0574055360227419, 40.0), createGain ("right_gain", 1, -36.916147624639216, 29.0) }) })
        .parameter ("Frequency", unit, 0.89, { { "oscillator", "Frequency", speedRange } })
        .parameter ("Stereo Amount", unit, 0.0, { { "stereo_tremolo", "Value", unit }, { "mono_tremolo", "Value", unit, "Multiply", "Identity", true } })
        .parameter ("Mono Amount", unit, 0.0, { { "mono_tremolo", "Value", unit } })
        .getText();
}

} // namespace tremolo_impl

NodeForms getTremolo()    { return makeForms<tremolo_impl::instance, void, BypassTime::Fixed>(); }

} // namespace scriptnode::meta
