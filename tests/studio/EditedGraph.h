#pragma once

#include "studio/graph/KeyboardPopup.h"
#include "studio/graph/ScrollableParent.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"

namespace scriptnode::test
{

using GraphEditor = DspNetworkGraph::ScrollableParent;

inline NodeComponent& findView (GraphEditor& editor, const juce::String& id)
{
    const auto node = editor.getGraph().getNetwork().getNodeWithId (id);
    REQUIRE (node != nullptr);
    auto* found = editor.getGraph().findComponent (*node);
    REQUIRE (found != nullptr);
    return *found;
}

/** By the title bar, to a position in the target. */
inline void dragNode (orva::test::OffscreenWindow& window, NodeComponent& view, juce::Component& target, juce::Point<float> position, juce::ModifierKeys keys = {})
{
    const auto buttons = keys.withFlags (juce::ModifierKeys::leftButtonModifier);
    const auto start = window.getLocalPoint (view.getChildComponent (0), juce::Point<float> (60.0f, 12.0f)), end = window.getLocalPoint (&target, position);

    window.moveMouse (window, start);
    window.moveMouse (window, start, buttons);
    window.moveMouse (window, start.translated (0.0f, 40.0f), buttons);
    window.moveMouse (window, end, buttons);
    window.moveMouse (window, end, buttons.withoutMouseButtons());
    orva::test::pumpMessages (60);
}

/** A graph in its editor, with a person at the mouse. */
struct EditedGraph
{
    explicit EditedGraph (const juce::StringArray& paths = {}, bool isPolyphonic = false, bool isOnScreen = false) : graph (paths, isPolyphonic)
    {
        editor.setSize (1200, 900);
        window = std::make_unique<orva::test::OffscreenWindow> (editor, isOnScreen);
    }

    static void wait()                                      { orva::test::pumpMessages (60); }

    NodeComponent& view (const juce::String& id)            { return findView (editor, id); }

    /** "a, b (c, d), e" */
    juce::String describe() const                           { return describeNodes (*graph.network->getRootNode()); }

    static juce::String describeNodes (NodeBase& container)
    {
        juce::StringArray texts;

        for (const auto& child : container.asContainer()->getChildren())
            texts.add (child->getNodeId() + (child->asContainer() != nullptr ? " (" + describeNodes (*child) + ")" : juce::String()));

        return texts.joinIntoString (", ");
    }

    /** Clicks into a container and takes the first node that the text finds. */
    void add (const juce::String& text, juce::Component& container, juce::Point<float> position)
    {
        window->click (container, position);
        auto* popup = dynamic_cast<KeyboardPopup*> (editor.getModalComponent());
        REQUIRE (popup != nullptr);
        popup->setSearchText (text);
        popup->keyPressed (juce::KeyPress (juce::KeyPress::returnKey), popup);
        wait();
        CHECK (editor.getModalComponent() == nullptr);
    }

    void dragTo (const juce::String& id, juce::Component& target, juce::Point<float> position, juce::ModifierKeys keys = {})
    {
        dragNode (*window, view (id), target, position, keys);
    }

    TestGraph graph;
    GraphEditor editor { *graph.network };
    std::unique_ptr<orva::test::OffscreenWindow> window;
};

} // namespace scriptnode::test
