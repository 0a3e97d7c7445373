#pragma once

#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "studio/graph/PropertyEditor.h"

namespace scriptnode
{

/** The settings of a parameter or a modulation source, and its connections.

    Of a macro parameter and of a source it shows what they drive; of any other parameter what drives it, with a button for more. */
class MacroPropertyEditor : public juce::Component,
                            private juce::TextEditor::Listener
{
public:
    /** The data is the parameter's tree or that of the source. The list holds its connections. */
    MacroPropertyEditor (NodeBase&, const juce::ValueTree& data, const juce::Identifier& listId);

    /** Opens one over the graph that the caller is in. */
    static void show (juce::Component& caller, const juce::String& title, NodeBase&, const juce::ValueTree& data, const juce::Identifier& listId);
    ~MacroPropertyEditor() override;

    /** Gives the connections their places, after one has changed its height. */
    void layoutConnections();

    void resized() override;
    void parentHierarchyChanged() override      { fitHeight(); }

private:
    class ConnectionEditor;
    struct Content;

    std::vector<juce::ValueTree> findConnections() const;
    void rebuildConnections();

    /** Has room for the connections, as far as the window allows. */
    void fitHeight();
    void textEditorTextChanged (juce::TextEditor&) override;
    void showSourceMenu();

    const NodeBase::Ptr node;
    const juce::ValueTree data;
    const juce::Identifier listId;
    const bool showsTargets;            // else the sources
    NodeParameter::Ptr target;

    juce::String searchText;
    PropertyEditor propertyEditor;
    std::vector<std::unique_ptr<ConnectionEditor>> rows;
    size_t numConnections = 0;          // also those that the search leaves out
    std::unique_ptr<Content> content;
    juce::Viewport viewport;
    juce::ComponentBoundsConstrainer constrainer;
    juce::ResizableCornerComponent resizeCorner { this, &constrainer };
    BlackTextButtonLookAndFeel buttonLook;
    juce::TextButton addButton { "Add connection" };
    valuetree::RecursiveTypedChildListener macroListener, modulationListener;
};

} // namespace scriptnode
