#include "studio/graph/CodePopup.h"

#include "core/controller/MainController.h"
#include "studio/graph/ScrollableParent.h"
#include "studio/graph/TreeValue.h"
#include "studio/playground/SnexPlayground.h"

namespace scriptnode
{

void showCodeEditor (NodeBase& node, juce::Component& caller)
{
    auto* parent = caller.findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();
    juce::ValueTree code;

    {
        const TreeReader lock (node);
        code = node.getValueTree().getChildWithName (PropertyIds::Properties).getChildWithProperty (PropertyIds::ID, "Code");
    }

    if (parent == nullptr || ! code.isValid())
        return;

    // Not before the caller has returned: it is in the panel that goes.
    juce::MessageManager::callAsync ([safeParent = juce::Component::SafePointer (parent), n = NodeBase::Ptr (&node), code]
    {
        if (safeParent == nullptr)
            return;

        auto playground = std::make_unique<snex::jit::SnexPlayground> (TreeValue::create (*n, code, PropertyIds::Value), nullptr, n->getLink().controller.getUserPrompt());
        playground->setName ("Edit Code");
        playground->setSize (juce::jlimit (0, 1280, safeParent->getWidth() - 200), juce::jlimit (0, 800, safeParent->getHeight() - 200));
        safeParent->showModalComponent (std::move (playground), safeParent->getModalTarget());
    });
}

} // namespace scriptnode
