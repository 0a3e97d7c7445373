#pragma once

#include "base/text/TypedNumber.h"
#include "base/trees/ValueTreeListeners.h"
#include "studio/graph/UserEdit.h"

namespace scriptnode
{

/** A property of the graph's tree for components that edit a juce::Value: read with the tree lock held, written as an edit. */
class TreeValue : public juce::Value::ValueSource
{
public:
    static juce::Value create (const NodeBase& node, const juce::ValueTree& tree, const juce::Identifier& id)
    {
        return juce::Value (new TreeValue (node, tree, id));
    }

    juce::var getValue() const override
    {
        const TreeReader lock (*node);
        return tree[id];
    }

    void setValue (const juce::var& newValue) override
    {
        if (getValue() != newValue)
            UserEdit::set (*node, tree, id, newValue);
    }

protected:
    TreeValue (const NodeBase& n, const juce::ValueTree& t, const juce::Identifier& i) : node (const_cast<NodeBase*> (&n)), tree (t), id (i)
    {
        listener.setGuard (node->getLink().treeLock.get());
        listener.setCallback (tree, { id }, valuetree::AsyncMode::Asynchronously, [this] (auto&, auto&) { sendChangeMessage (false); });
    }

private:
    const NodeBase::Ptr node;
    const juce::ValueTree tree;
    const juce::Identifier id;
    valuetree::PropertyListener listener;
};

/** The number of a row that is typed into. An emptied one leaves it as it is, and so does one that only shows the number: files have it as a text. */
struct NumberValue : public TreeValue
{
    NumberValue (const NodeBase& node, const juce::ValueTree& tree, const juce::Identifier& id) : TreeValue (node, tree, id) {}

    void setValue (const juce::var& text) override
    {
        const auto number = orva::readTypedNumber (text.toString());

        if (orva::hasTypedNumber (text.toString()) && number != static_cast<double> (getValue()))
            TreeValue::setValue (number);
    }
};

} // namespace scriptnode
