#include "studio/graph/CodePopup.h"

#include "core/controller/MainController.h"
#include "nodes/compiled/JitNodes.h"
#include "nodes/compiled/OrvaBufferHandler.h"
#include "studio/graph/ScrollableParent.h"
#include "studio/graph/TreeValue.h"
#include "studio/playground/SnexPlayground.h"

namespace scriptnode
{

bool hasProgram (const NodeBase& node)    { return dynamic_cast<const JitNodeBase*> (&node) != nullptr; }

void showCodeEditor (NodeBase& node, juce::Component& caller)
{
    auto* parent = caller.findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();
    auto* program = dynamic_cast<JitNodeBase*> (&node);

    if (parent == nullptr || program == nullptr)
        return;

    // Not before the caller has returned: it is in the panel that goes.
    juce::MessageManager::callAsync ([safeParent = juce::Component::SafePointer (parent), n = NodeBase::Ptr (&node), code = program->getInternalJitNode().code.getTree()]
    {
        if (safeParent == nullptr)
            return;

        auto playground = std::make_unique<snex::jit::SnexPlayground> (TreeValue::create (*n, code, PropertyIds::Value),
                                                                       std::make_unique<OrvaBufferHandler> (n->getProcessor()),
                                                                       n->getLink().controller.getUserPrompt());
        playground->setName ("Edit Code");
        playground->setSize (juce::jlimit (0, 1280, safeParent->getWidth() - 200), juce::jlimit (0, 800, safeParent->getHeight() - 200));
        safeParent->showModalComponent (std::move (playground), safeParent->getModalTarget());
    });
}

} // namespace scriptnode
