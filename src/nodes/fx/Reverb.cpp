#include "nodes/fx/Reverb.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/fx/FxNodes.h"

namespace scriptnode::fx
{

reverb::reverb()
{
    auto parameters = engine.getParameters();
    parameters.dryLevel = 0.0f;
    engine.setParameters (parameters);
    engine.setSampleRate (44100.0);    // ends the ramp from the level before
}

void reverb::createParameters (ParameterList& list)
{
    list.add ({ "Size", { 0.0, 1.0, 0.01 }, 0.5, [this] (double v) { setSize (v); } });
    list.add ({ "Damping", { 0.0, 1.0, 0.01 }, 0.5, [this] (double v) { setDamping (v); } });
    list.add ({ "Width", { 0.0, 1.0, 0.01 }, 0.5, [this] (double v) { setWidth (v); } });
}

void reverb::set (float juce::Reverb::Parameters::* setting, double value)
{
    auto parameters = engine.getParameters();
    parameters.*setting = juce::jlimit (0.0f, 1.0f, static_cast<float> (value));
    engine.setParameters (parameters);
}

/** Some containers raise the rate very far or lower it. The engine counts the samples of its delays in integers that are too small for
    more, and needs one sample at least. */
void reverb::prepare (const PrepareSpecs& specs)
{
    engine.setSampleRate (juce::jlimit (1.0e3, 1.3e6, specs.sampleRate));
}

void reverb::process (ProcessData& block) noexcept
{
    if (block.numChannels == 1)
        engine.processMono (block.data[0], block.size);
    else if (block.numChannels == 2)
        engine.processStereo (block.data[0], block.data[1], block.size);
    else
        return;

    // A sample that is no number would go round for ever
    if (block.size > 0 && ! std::isfinite (block.data[0][block.size - 1]))
    {
        engine.reset();
        block.clear();
    }
}

NodeForms getReverb()    { return makeForms<reverb>(); }

} // namespace scriptnode::fx
