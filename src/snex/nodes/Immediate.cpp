/*
 * Adds the value of a constant, as text, to the ValueTree of its node.
 */
#include "snex/nodes/Immediate.h"

namespace snex::jit::Operations
{

juce::ValueTree Immediate::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Value", value.toString(), nullptr);
    return tree;
}

} // namespace snex::jit::Operations
