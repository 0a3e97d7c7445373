#pragma once

#include "markdown/links/ComponentWithDocumentation.h"
#include "studio/graph/UserEdit.h"
#include "ui/documentation/NodeComment.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

class DspNetworkGraph;

/** The view of a node in the graph editor: a title bar and a body.

    Views only change the node's tree. They hear of all changes, whoever made them, from the DspNetworkGraph. */
class NodeComponent : public juce::Component,
                      public ComponentWithDocumentation,
                      private NodeSelection::Listener,
                      private HelpManager::Listener
{
public:
    class Header;

    /** The actions on a node. The menus use these as the ids of their items. */
    enum MenuAction
    {
        ExportCustomClass = 1,
        ExportProjectClass,
        ExportSnippet,
        CreateScreenshot,
        EditProperties,
        UnfreezeNode,
        FreezeNode,
        WrapIntoChain,
        WrapIntoSplit,
        WrapIntoMulti,
        WrapIntoFrame,
        WrapIntoOversample4,
        SurroundWithFeedback,
        SurroundWithMidSide
    };

    explicit NodeComponent (NodeBase&);
    ~NodeComponent() override;

    NodeBase& getNode() const noexcept                      { return *node; }
    bool isRoot() const;

    /** Something in the node's tree has changed that is no part of another node, or a connection to one of its parameters. An invalid id means the
        children of that part. */
    virtual void treeChanged (const juce::ValueTree& part, const juce::Identifier& property);

    MarkdownLink getDocumentationLink() const override;

    virtual void buildContextMenu (juce::PopupMenu&);
    virtual void handleContextMenuResult (int menuAction);
    void showContextMenu();

    /** The comment stands beside the view, on that of the container. */
    void paintComment (juce::Graphics&);

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;

protected:
    static constexpr int headerHeight = 24;

    /** The colour of the module for the root, grey for all others. */
    juce::Colour getBorderColour() const;

    const NodeBase::Ptr node;
    const std::unique_ptr<Header> header;

private:
    /** In the lower right corner, for what tells the kind of node. */
    juce::Rectangle<int> getMarkArea() const            { return { getWidth() - 19, getHeight() - 19, 16, 16 }; }

    void onSelectionChanged (const NodeSelection::NodeList&) override;
    void commentSizeChanged (float, float) override;
    void repaintComment() override                          { commentSizeChanged (0.0f, 0.0f); }
    void exportClass (bool isForProject);
    void exportSnippet();
    void takeScreenshot();

    bool isSelected = false;
    std::unique_ptr<MarkdownRenderer> comment;              // made when it is painted
    std::unique_ptr<orva::OrvaShapeButton> codeButton;      // of programs

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (NodeComponent)
};

/** Stands in a container for a node that is being dragged. */
class DeactivatedComponent : public NodeComponent
{
public:
    explicit DeactivatedComponent (NodeBase&);

    void paint (juce::Graphics&) override;
    void resized() override {}
};

} // namespace scriptnode
