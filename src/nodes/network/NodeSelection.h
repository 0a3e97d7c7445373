#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** The nodes that are selected in the graph editor, in the order of their selection. Message thread only. */
class NodeSelection : private juce::ChangeListener
{
public:
    using NodeList = juce::Array<WeakReference<NodeBase>>;

    /** Told after a change, once for several in a row. */
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void onSelectionChanged (const NodeList& selection) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    NodeSelection()                                         { nodes.addChangeListener (this); }
    ~NodeSelection() override                               { nodes.removeChangeListener (this); }

    /** Selects the node as a click does with these keys held. */
    void addToSelection (NodeBase&, juce::ModifierKeys);
    void deselect (NodeBase& node)                          { nodes.deselect (&node); }
    void deselectAll()                                      { nodes.deselectAll(); }

    bool isSelected (NodeBase& node) const                  { return nodes.isSelected (&node); }
    const NodeList& getSelection() const noexcept           { return nodes.getItemArray(); }

    void addListener (Listener* l)                          { listeners.add (l); }
    void removeListener (Listener* l)                       { listeners.remove (l); }

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    juce::SelectedItemSet<WeakReference<NodeBase>> nodes;
    WeakListenerList<Listener> listeners;
};

} // namespace scriptnode
