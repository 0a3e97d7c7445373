#include "nodes/compiled/JitNodes.h"
#include "nodes/compiled/CompiledNodes.h"
#include "nodes/source/CodeHelpers.h"
#include "nodes/source/NodeClassWriter.h"

namespace scriptnode
{

template <int NV>
juce::String JitNodeWithVoices<NV>::createCppClass (bool isOuterClass)
{
    return isOuterClass ? NodeClassWriter::writeProgramClass (*this, NV) : CodeHelpers::makeIdentifier (this->getNodeId());
}

template <typename Node>
static NodeForm makeForm()      { return { &Node::template create<BypassTime::FromProperty, Node>, sizeof (Node) }; }

NodeForms core::getJit()        { return { makeForm<JitNode>(), makeForm<JitPolyNode>() }; }

} // namespace scriptnode
