#include "nodes/meta/WidthBandpass.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/meta/MetaNodes.h"
#include "nodes/meta/Snapshot.h"
#include "nodes/network/DspHelpers.h"

namespace scriptnode::meta
{

namespace width_bandpass_impl
{

static const ParameterRange cutOffRange { 20.0, 20000.0, 0.1, 0.229905 }, belowRange { 0.0, 1.0, 0.1, 0.229905 }, aboveRange { 1.0, 16.0, 0.1, 0.229905 },
                     resonanceRange { 1.0, 4.0, 0.1 }, filterSmoothingRange { 0.0, 1.0, 0.01, 0.30103 };

void instance::initialise (NodeBase& node)
{
    forEach ([&] (auto& f) { f.initialise (node); }, hp, lp);
    initialiseFrame (node);
}

void instance::createParameters (ParameterList& list)
{
    registerNode (hp, "hp");
    registerNode (lp, "lp");
    setParameterDefault ("hp.Mode", 1.0);
    setParameterDefault ("lp.Mode", 0.0);

    auto& low = getCombinedParameter ("hp.Frequency", cutOffRange, "SetValue");
    auto& high = getCombinedParameter ("lp.Frequency", cutOffRange, "SetValue");
    getCombinedParameter ("hp.Frequency", belowRange, "Multiply");
    getCombinedParameter ("lp.Frequency", aboveRange, "Multiply").addConversion ("SubtractFromOne", "Multiply");

    const ParameterRange frequencies { 20.0, 20000.0, 0.1 };

    addParameter (list, { "Frequency", frequencies, 20000.0, [&low, &high, frequencies] (double v)
    {
        const auto position = DspHelpers::convertTo0To1 (frequencies, v);
        low.setValue (position);
        high.setValue (position);
    } });

    const auto lowQ = getParameter ("hp.Q", resonanceRange), highQ = getParameter ("lp.Q", resonanceRange);

    addParameter (list, { "Width", { 0.0, 1.0, 0.01 }, 0.0, [&low, &high, lowQ, highQ] (double v)
    {
        low.multiply (v);
        high.multiply (v);
        lowQ (v);
        highQ (v);
    } });

    const auto lowSmoothing = getParameter ("hp.Smoothing", filterSmoothingRange), highSmoothing = getParameter ("lp.Smoothing", filterSmoothingRange);

    addParameter (list, { "Smoothing", { 0.0, 1.0, 0.01 }, 0.24, [lowSmoothing, highSmoothing] (double v)
    {
        lowSmoothing (v);
        highSmoothing (v);
    } });
}

juce::String instance::getSnippetText() const
{
    using namespace snapshot;

    const auto createFilter = [] (const char* id, double mode)
    {
        return Node ("filters.svf", id).parameter ("Frequency", rangeWithCentre (20.0, 20000.0, 0.1, 1000.0), 20000.0)
                                       .parameter ("Q", rangeWithCentre (0.3, 9.9, 0.1, 1.0), 1.0)
                                       .parameter ("Gain", { -18.0, 18.0, 0.1 }, 0.0)
                                       .parameter ("Smoothing", rangeWithCentre (0.0, 1.0, 0.01, 0.1), 0.008731850892070866)
                                       .parameter ("Mode", { 0.0, 4.0, 1.0 }, mode);
    };

    return Node ("container.chain", "width_bandpass")
        .set (PropertyIds::ShowParameters, true)
        .contains ({ createFilter ("hp", 1.0), createFilter ("lp", 0.0) })
        .parameter ("Frequency", { 20.0, 20000.0, 0.1 }, 20000.0, { { "hp", "Frequency", cutOffRange }, { "lp", "Frequency", cutOffRange } })
        .parameter ("Width", unit, 0.0, { { "hp", "Frequency", belowRange, "Multiply" }, { "lp", "Frequency", aboveRange, "Multiply", "SubtractFromOne" },
                                          { "hp", "Q", resonanceRange }, { "lp", "Q", resonanceRange } })
        .parameter ("Smoothing", unit, 0.24, { { "hp", "Smoothing", filterSmoothingRange }, { "lp", "Smoothing", filterSmoothingRange } })
        .getText();
}

} // namespace width_bandpass_impl

NodeForms getWidthBandpass()    { return makeForms<width_bandpass_impl::instance, void, BypassTime::Fixed>(); }

} // namespace scriptnode::meta
