#include "studio/graph/CodeEditorLink.h"

#include "studio/graph/ScrollableParent.h"
#include "studio/graph/TreeValue.h"

namespace scriptnode
{

static CodeEditorCreator codeEditorCreator = nullptr;

void setCodeEditorCreator (CodeEditorCreator newCreator) noexcept    { codeEditorCreator = newCreator; }

void showCodeEditor (NodeBase& node, juce::Component& caller)
{
    auto* parent = caller.findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();
    juce::ValueTree code;

    {
        const TreeReader lock (node);
        code = node.getValueTree().getChildWithName (PropertyIds::Properties).getChildWithProperty (PropertyIds::ID, "Code");
    }

    if (parent == nullptr || ! code.isValid() || codeEditorCreator == nullptr)
        return;

    // Not before the caller has returned: it is in the panel that goes.
    juce::MessageManager::callAsync ([safeParent = juce::Component::SafePointer (parent), n = NodeBase::Ptr (&node), code]
    {
        if (safeParent == nullptr)
            return;

        auto editor = codeEditorCreator (*n, TreeValue::create (*n, code, PropertyIds::Value));
        editor->setSize (juce::jlimit (0, 1280, safeParent->getWidth() - 200), juce::jlimit (0, 800, safeParent->getHeight() - 200));
        safeParent->showModalComponent (std::move (editor), safeParent->getModalTarget());
    });
}

} // namespace scriptnode
