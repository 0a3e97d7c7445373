#include "snex/nodes/Immediate.h"

namespace snex::jit::Operations
{

juce::Identifier Immediate::getStatementId() const      { static const juce::Identifier id ("Immediate"); return id; }
juce::Identifier Noop::getStatementId() const           { static const juce::Identifier id ("Noop"); return id; }

juce::ValueTree Immediate::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Value", value.toString(), nullptr);
    return tree;
}

} // namespace snex::jit::Operations
