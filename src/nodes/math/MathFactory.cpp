/*
 * Lists the nodes of the math factory by name, each with the function that makes its forms.
 * getMathFactory builds the table once, at its first call, and returns the same object afterwards.
 */
#include "nodes/NodeFactories.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/math/OpNode.h"

namespace scriptnode
{

template <typename Operation>
static NodeForms getForVoices()
{
    return makeForms<math::OpNode<Operation, 1>, math::OpNode<Operation, numPolyVoices>, BypassTime::Fixed>();
}

// The void takes the place of the polyphonic form, for the operations that ignore their value and
// for pow.
template <typename Operation>
static NodeForms getSingle()
{
    return makeForms<math::OpNode<Operation, 1>, void, BypassTime::Fixed>();
}

const NodeFactory& getMathFactory()
{
    namespace op = math::Operations;

    static const NodeFactory factory ("math", std::to_array<NodeFactory::Row> ({
        { "abs", getSingle<op::abs> },
        { "add", getForVoices<op::add> },
        { "clear", getSingle<op::clear> },
        { "clip", getForVoices<op::clip> },
        { "div", getForVoices<op::div> },
        { "mul", getForVoices<op::mul> },
        { "pi", getSingle<op::pi> },
        { "pow", getSingle<op::pow> },
        { "sig2mod", getSingle<op::sig2mod> },
        { "sin", getSingle<op::sin> },
        { "sqrt", getSingle<op::sqrt> },
        { "square", getSingle<op::square> },
        { "sub", getForVoices<op::sub> },
        { "tanh", getForVoices<op::tanh> } }));

    return factory;
}

} // namespace scriptnode
