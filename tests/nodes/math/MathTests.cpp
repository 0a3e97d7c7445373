#include "nodes/math/OpNode.h"
#include "tests/nodes/Alone.h"

using namespace scriptnode;
using namespace scriptnode::test;

template <typename Operation>
static void check (double value, float input, float output)
{
    Alone<math::OpNode<Operation, 1>> node;
    node->setValue (value);
    CHECK (node.process (createConstant (2, 100, input)).getSample (1, 99) == doctest::Approx (output).epsilon (1.0e-6));
}

TEST_CASE ("Math nodes: what they make of a sample")
{
    namespace op = math::Operations;

    check<op::mul> (0.5, -0.5f, -0.25f);
    check<op::add> (0.25, -0.5f, -0.25f);
    check<op::sub> (0.25, -0.5f, -0.75f);
    check<op::div> (0.5, 0.25f, 0.5f);
    check<op::div> (-2.0, 0.5f, 0.0f);
    check<op::tanh> (1.0, 1.0f, 0.76159416f);
    check<op::clip> (0.5, -3.0f, -0.5f);
    check<op::clip> (0.5, 0.3f, 0.3f);
    check<op::sin> (0.1, 1.0f, 0.84147098f);
    check<op::pi> (0.1, 2.0f, 6.2831853f);
    check<op::sig2mod> (0.1, -1.0f, 0.0f);
    check<op::sig2mod> (0.1, 3.0f, 2.0f);
    check<op::abs> (0.1, -0.3f, 0.3f);
    check<op::clear> (0.1, std::numeric_limits<float>::infinity(), 0.0f);
    check<op::square> (0.1, -3.0f, 9.0f);
    check<op::sqrt> (0.1, 0.25f, 0.5f);
    check<op::pow> (0.5, 0.25f, 0.5f);
}
