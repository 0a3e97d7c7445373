/*
 * Draws a node in the graph as a box with a title bar, outlines it while it is selected, and turns
 * menu choices into edits, exports or a screenshot. The constructor registers the view with the
 * network's selection and the help manager, and the destructor takes both registrations back while
 * the counted pointer still holds the node. A right click builds a menu, shows it without blocking
 * and passes the chosen id to handleContextMenuResult. The actions that change the graph run there
 * through GraphActions inside a UserEdit. The comment of a node is drawn by its container, through
 * a renderer kept until the help manager reports a change.
 */
#include "studio/graph/NodeComponent.h"

#include "base/prompts/UserPrompt.h"
#include "base/system/FileReplacement.h"
#include "core/controller/MainController.h"
#include "core/settings/GlobalSettingManager.h"
#include "core/settings/OrvaSettings.h"
#include "core/settings/SettingIds.h"
#include "core/tree/Processor.h"
#include "nodes/algorithm/HardcodedNode.h"
#include "nodes/network/GraphActions.h"
#include "nodes/source/CodeHelpers.h"
#include "studio/graph/CodePopup.h"
#include "studio/graph/DspNetworkGraph.h"
#include "studio/graph/NodeHeader.h"
#include "studio/graph/NodePopupEditor.h"
#include "studio/graph/ScrollableParent.h"

namespace scriptnode
{

// The header receives a view that is still under construction. The member node is declared before
// header and so is already set when the constructor of Header runs, but isSelected, comment and
// codeButton are not.
NodeComponent::NodeComponent (NodeBase& n) : node (&n), header (std::make_unique<Header> (*this))
{
    const TreeReader lock (*node);

    if (auto* network = node->getNetwork())
    {
        network->getSelection().addListener (this);
        // onSelectionChanged repaints only when the state differs from this flag, so it has to
        // start out with the present state of the selection.
        isSelected = network->getSelection().isSelected (*node);
    }

    node->getHelpManager().addListener (this);
    setName (node->getNodeId());
    addAndMakeVisible (*header);
    // Promises JUCE that paint covers the whole area, so nothing behind the view is drawn first. A
    // subclass with its own paint has to fill its bounds too.
    setOpaque (true);
    setWantsKeyboardFocus (true);       // else a click gives it to the next best button, and Return presses that

    if (hasProgram (*node))
    {
        codeButton = std::make_unique<orva::OrvaShapeButton> ("code", nullptr, NodeIcons());
        codeButton->setTooltip ("Edit the code");
        codeButton->setWantsKeyboardFocus (false);
        codeButton->setAlwaysOnTop (true);      // of the knobs that subclasses add
        // The view owns the button, so the callback cannot outlive the captured this.
        codeButton->onClick = [this] { showCodeEditor (*node, *this); };
        addAndMakeVisible (*codeButton);
    }
}

// The members are destroyed after this body, so node is still valid for both removals. The network
// may be null, as in the constructor.
NodeComponent::~NodeComponent()
{
    const TreeReader lock (*node);
    node->getHelpManager().removeListener (this);

    if (auto* network = node->getNetwork())
        network->getSelection().removeListener (this);
}

bool NodeComponent::isRoot() const
{
    const TreeReader lock (*node);
    const auto* network = node->getNetwork();
    return network != nullptr && network->getRootNode() == node.get();
}

// The condition covers both tests: a root whose node has no processor gets the grey as well.
juce::Colour NodeComponent::getBorderColour() const
{
    return isRoot() && node->getProcessor() != nullptr ? node->getProcessor()->getColour() : juce::Colour (0xff555555);
}

void NodeComponent::treeChanged (const juce::ValueTree& part, const juce::Identifier&)
{
    // Equality of ValueTrees means the same underlying data, not equal content. A change in a
    // child of the node's tree, such as one parameter, therefore doesn't get past this test, while
    // a changed property of the node itself does.
    if (readTree (*node, [&] { return part == node->getValueTree(); }))
    {
        header->update();

        // A container draws its children's channels.
        if (auto* parent = getParentComponent())
            parent->repaint();
    }
}

MarkdownLink NodeComponent::getDocumentationLink() const
{
    const TreeReader lock (*node);
    // A factory path "core.gain" gives "scriptnode/list/core/gain/".
    return { {}, "scriptnode/list/" + node->getValueTree()[PropertyIds::FactoryPath].toString().replaceCharacter ('.', '/') + "/" };
}

//==============================================================================
void NodeComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff444444));
    // While the header is being dragged, the outline has the same grey as the fill, half
    // transparent, so it vanishes.
    g.setColour (header->isDragging ? juce::Colour (0x88444444) : getBorderColour());
    g.drawRect (getLocalBounds());

    if (node->getAsRestorableNode() != nullptr)
    {
        // The mark goes into the same corner as the code button, 16 by 16 pixels with 3 left free
        // at the right and the bottom.
        g.setColour (juce::Colours::white.withAlpha (0.2f));
        NodeIcons::draw (g, NodeIcons().createPath ("wrap"), getMarkArea().toFloat());
    }
}

void NodeComponent::paintOverChildren (juce::Graphics& g)
{
    // Drawn after the children, because the title bar spans the full width and would cover the
    // upper part of an outline made in paint.
    if (isSelected)
    {
        g.setColour (juce::Colour (0xff90ffb1));
        g.drawRect (getLocalBounds());
    }

    if (const auto* graph = findParentComponentOfClass<DspNetworkGraph>(); graph != nullptr && graph->getNodeDrag().isCopying (*this))
    {
        g.setColour (juce::Colours::white.withAlpha (0.6f));
        NodeIcons::draw (g, NodeIcons().createPath ("newnode"), getLocalBounds().toFloat().withSizeKeepingCentre (32.0f, 32.0f));
    }
}

// Expects the graphics context of the parent: getBounds() is in the parent's coordinates, and the
// panel lies outside this view, where its own paint would be clipped.
void NodeComponent::paintComment (juce::Graphics& g)
{
    const auto& help = node->getHelpManager();

    if (help.getCommentHeight() <= 0.0f)
        return;

    // The renderer takes the text and the colour once and is reused for later paints. It picks up
    // a new comment only after commentSizeChanged has dropped it.
    if (comment == nullptr)
    {
        comment = std::make_unique<MarkdownRenderer>();
        comment->setStyleData (orva::createNodeCommentStyle (help.getHighlightColour()));
        comment->setNewText (help.getComment());
    }

    // A view at (100, 50) that is 200 wide, with a comment of 150 by 40, gets a panel of 170 by 60
    // at (310, 50). The text then fills 150 by 40 at (320, 60).
    const auto panel = juce::Rectangle<float> (help.getCommentWidth() + 20.0f, help.getCommentHeight() + 20.0f)
                           .withPosition (getBounds().getTopRight().toFloat().translated (10.0f, 0.0f));
    g.setColour (juce::Colours::black.withAlpha (0.1f));
    g.fillRoundedRectangle (panel, 2.0f);
    comment->draw (g, panel.reduced (10.0f));
}

void NodeComponent::resized()
{
    header->setBounds (getLocalBounds().removeFromTop (headerHeight));

    if (codeButton != nullptr)
        codeButton->setBounds (getMarkArea());
}

void NodeComponent::onSelectionChanged (const NodeSelection::NodeList& selection)
{
    // std::exchange stores the new state and returns the old one, so a view repaints only when its
    // own state flips and not at each change of the selection.
    if (const auto isNow = selection.contains (node.get()); std::exchange (isSelected, isNow) != isNow)
        repaint();
}

// The sizes are ignored, which lets repaintComment come here with zeros. The next paintComment
// makes the renderer again, and the graph is laid out in either case.
void NodeComponent::commentSizeChanged (float, float)
{
    comment = nullptr;

    if (auto* graph = findParentComponentOfClass<DspNetworkGraph>())
        graph->layOut();
}

//==============================================================================
void NodeComponent::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        showContextMenu();
}

void NodeComponent::showContextMenu()
{
    juce::PopupMenu menu;
    buildContextMenu (menu);
    menu.setLookAndFeel (&getLookAndFeel());

    // Menus open inside the window.
    menu.showMenuAsync (juce::PopupMenu::Options().withMousePosition().withParentComponent (getTopLevelComponent()), [safe = SafePointer (this)] (int result)
    {
        // The menu is asynchronous, so the view may be deleted while it is open; the SafePointer
        // is null then. A dismissed menu gives 0, which is no MenuAction since they start at 1.
        if (safe != nullptr)
            safe->handleContextMenuResult (result);
    });
}

void NodeComponent::buildContextMenu (juce::PopupMenu& menu)
{
    using Settings = orva::OrvaSettings::Data;
    // Both exports stay in the menu but are disabled until their folder exists.
    menu.addItem (ExportCustomClass, "Export module to Custom folder", Settings::customNodeFolder.isDirectory());
    menu.addItem (ExportProjectClass, "Export module to Project folder", Settings::projectNodeFolder.isDirectory());
    menu.addItem (ExportSnippet, "Export as snippet");
    menu.addItem (EditProperties, "Edit Properties");

    {
        const TreeReader lock (*node);
        const auto& tree = node->getValueTree();

        // A node that can be restored is offered only the way back. Otherwise one of the two
        // properties is enough; exportClass sets FreezedPath after a custom export, so the item
        // appears from then on.
        if (node->getAsRestorableNode() != nullptr)
            menu.addItem (UnfreezeNode, "Unfreeze hardcoded node");
        else if (tree.hasProperty (PropertyIds::FreezedId) || tree.hasProperty (PropertyIds::FreezedPath))
            menu.addItem (FreezeNode, "Replace with hardcoded version");
    }

    menu.addSectionHeader ("Wrap into container");
    menu.addItem (WrapIntoChain, "Chain");
    menu.addItem (WrapIntoSplit, "Split");
    menu.addItem (WrapIntoMulti, "Multi");
    menu.addItem (WrapIntoFrame, "Frame");
    menu.addItem (WrapIntoOversample4, "Oversample(4x)");
    menu.addSectionHeader ("Surround with nodes");
    menu.addItem (SurroundWithFeedback, "send / receive");
    menu.addItem (SurroundWithMidSide, "ms_encode / ms_decode");
}

void NodeComponent::handleContextMenuResult (int action)
{
    // The UserEdit lives until change() has returned, so everything an action does to the graph
    // falls within one scope.
    const auto edit = [this] (auto&& change)
    {
        const UserEdit scope (*node);
        change();
    };

    switch (action)
    {
        case ExportCustomClass:     exportClass (false); break;
        case ExportProjectClass:    exportClass (true); break;
        case ExportSnippet:         exportSnippet(); break;
        case CreateScreenshot:      takeScreenshot(); break;

        case EditProperties:
            // The editor opens on the scrollable parent, so the bounds of the view are converted
            // to the coordinates of that parent. Without such a parent nothing happens.
            if (auto* parent = findParentComponentOfClass<DspNetworkGraph::ScrollableParent>())
                parent->showModalComponent (std::make_unique<NodePopupEditor> (*this), parent->getLocalArea (this, getLocalBounds()));

            break;

        case UnfreezeNode:          edit ([this] { GraphActions::unfreeze (*node); }); break;
        case FreezeNode:            edit ([this] { GraphActions::freeze (*node); }); break;
        case WrapIntoChain:         edit ([this] { GraphActions::wrap (*node, "container.chain"); }); break;
        case WrapIntoSplit:         edit ([this] { GraphActions::wrap (*node, "container.split"); }); break;
        case WrapIntoMulti:         edit ([this] { GraphActions::wrap (*node, "container.multi"); }); break;
        case WrapIntoFrame:         edit ([this] { GraphActions::wrap (*node, GraphActions::getFrameContainerPath (*node)); }); break;
        case WrapIntoOversample4:   edit ([this] { GraphActions::wrap (*node, "container.oversample4x"); }); break;
        case SurroundWithFeedback:  edit ([this] { GraphActions::surroundWithFeedback (*node); }); break;
        case SurroundWithMidSide:   edit ([this] { GraphActions::surroundWithMidSide (*node); }); break;
        default: break;
    }
}

/** A later build of the framework, or of the instrument, offers the class as one node. */
void NodeComponent::exportClass (bool isForProject)
{
    using Settings = orva::OrvaSettings::Data;
    auto& prompt = node->getLink().controller.getUserPrompt();
    juce::String id, text;

    {
        // The lock covers just the reading of the id and the code. It is released before the file
        // is written and a message is shown.
        const TreeReader lock (*node);
        id = node->getNodeId();
        text = node->createCppClass (true);
    }

    const auto nameSpace = juce::String (isForProject ? "project" : "custom");
    const auto result = CodeHelpers::writeNodeClassFile (id, text, isForProject ? Settings::projectNodeFolder : Settings::customNodeFolder, nameSpace);

    // After a failure the clipboard and the node's tree remain as they were.
    if (result.failed())
        return prompt.showMessage ("The node wasn't exported", result.getErrorMessage(), orva::UserPrompt::Icon::error);

    juce::SystemClipboard::copyTextToClipboard (text);

    // Remembers the name of the exported class: once that is compiled, it can replace the node.
    if (! isForProject)
        UserEdit::set (*node, node->getValueTree(), PropertyIds::FreezedPath, "custom." + id);

    prompt.showMessage (isForProject ? "Node exported to Project Directory" : "Node exported to Global Node Directory",
                        "The node was exported as C++ class as '" + nameSpace + "." + id + "'. "
                            + (isForProject ? "Export your plugin to use the hardcoded version." : "Recompile ORVA to use the hardcoded version."),
                        orva::UserPrompt::Icon::information);
}

void NodeComponent::exportSnippet()
{
    juce::SystemClipboard::copyTextToClipboard (GraphActions::createSnippet (*node));
    node->getLink().controller.getUserPrompt().showMessage ("Copied to clipboard", "The node was copied to the clipboard", orva::UserPrompt::Icon::information);
}

/** For the documentation: into the folder that the settings name. */
void NodeComponent::takeScreenshot()
{
    auto& controller = node->getLink().controller;
    const auto repository = controller.getGlobalSettingManager().getSettings().getSetting (orva::SettingIds::DocRepository).toString();
    auto* graph = findParentComponentOfClass<DspNetworkGraph>();

    // juce::File expects an absolute path, so the setting is tested before a File is made from it.
    // An empty setting isn't absolute and ends here without a message.
    if (! juce::File::isAbsolutePath (repository) || graph == nullptr)
        return;

    const auto name = juce::File::createLegalFileName (readNodeId (*node) + ".png");
    const auto file = juce::File (repository).getChildFile ("images/scriptnode").getChildFile (name);
    // The graph is drawn, cut to the area of this view, so whatever the graph itself shows there
    // is in the picture too.
    const auto picture = graph->createComponentSnapshot (graph->getLocalArea (this, getLocalBounds()));

    juce::MemoryOutputStream png;
    file.getParentDirectory().createDirectory();

    // The picture is encoded in memory first. If that fails, the && keeps an existing file from
    // being touched, and no message appears.
    if (juce::PNGImageFormat().writeImageToStream (picture, png) && orva::replaceFileWithData (file, png.getData(), png.getDataSize()))
        controller.getUserPrompt().showMessage ("Screenshot added to repository", "The screenshot was saved at " + file.getFullPathName(),
                                                orva::UserPrompt::Icon::information);
}

//==============================================================================
DeactivatedComponent::DeactivatedComponent (NodeBase& n) : NodeComponent (n)
{
    // The base constructor has already made the header, and the pointer is const, so it is hidden
    // instead of removed. As resized() is empty here, a code button keeps its empty bounds and
    // doesn't show either.
    header->setEnabled (false);
    header->setVisible (false);
}

void DeactivatedComponent::paint (juce::Graphics& g)
{
    // Covers the full bounds, as the base class has declared the view opaque.
    g.fillAll (juce::Colour (0xff555555));
    g.setColour (juce::Colour (0xff888888));
    g.drawRect (getLocalBounds());
}

} // namespace scriptnode
