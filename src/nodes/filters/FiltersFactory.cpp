#include "nodes/NodeFactories.h"
#include "dsp/filters/FilterSubTypes.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/filters/FilterNodeBase.h"
#include "nodes/filters/FiltersNodes.h"

namespace scriptnode
{

template <typename SubType>
static NodeForms getFilter()
{
    return makeForms<filters::FilterNodeBase<SubType, 1>, filters::FilterNodeBase<SubType, numPolyVoices>>();
}

const NodeFactory& getFiltersFactory()
{
    using namespace filters;

    static const NodeFactory factory ("filters", std::to_array<NodeFactory::Row> ({
        { "one_pole", getFilter<SimpleOnePoleSubType> },
        { "svf", getFilter<StateVariableFilterSubType> },
        { "svf_eq", getFilter<StateVariableEqSubType> },
        { "biquad", getFilter<StaticBiquadSubType> },
        { "ladder", getFilter<LadderSubType> },
        { "ring_mod", getFilter<RingmodFilterSubType> },
        { "moog", getFilter<MoogFilterSubType> },
        { "allpass", getFilter<PhaseAllpassSubType> },
        { "linkwitzriley", getFilter<LinkwitzRiley> },
        { "convolution", getConvolution },
        { "fir", getFir } }));

    return factory;
}

} // namespace scriptnode
