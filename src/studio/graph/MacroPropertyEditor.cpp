/*
 * Builds the panel that edits one parameter or modulation source, with its own settings above a
 * scrolling, searchable list of connections. The rows hold no state that outlives a rebuild: the
 * connections are gathered from the tree, filtered by the search text, turned into rows and
 * stacked, and then the panel divides its area. Deleting a connection or choosing one from the
 * menu changes the model, and listeners at the root of the tree rebuild the rows later, so a
 * change made elsewhere arrives the same way. The number of connections before filtering decides
 * the panel's height and what is visible.
 */
#include "studio/graph/MacroPropertyEditor.h"

#include "base/text/EmbeddedFonts.h"
#include "nodes/containers/NodeContainer.h"
#include "nodes/network/MacroParameter.h"
#include "nodes/network/ModulationSourceNode.h"
#include "scripting/graphics/ApiHelpers.h"
#include "studio/graph/NodeIcons.h"
#include "studio/graph/ScrollableParent.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

// The rows start at 84 because Content draws its heading down to 35 and puts the search box from
// 40 to 64 above them.
static constexpr int rowTitleHeight = 24, contentTop = 84;

/** A connection: its name, a way to its target, its settings. */
class MacroPropertyEditor::ConnectionEditor : public juce::Component
{
public:
    // Takes the settings of one connection from its tree. The row gets its first size at the end,
    // when the editor and both buttons are there for resized to place.
    ConnectionEditor (MacroPropertyEditor& p, const juce::ValueTree& c)
        : parent (p), connection (c), text (getConnectionText (p, c)), colour (findTargetColour()),
          editor (*p.node, true, c, { PropertyIds::NodeId, PropertyIds::ParameterId, PropertyIds::UpperLimit, PropertyIds::LowerLimit, PropertyIds::Inverted }),
          deleteButton ("delete", nullptr, NodeIcons()), gotoButton ("goto", nullptr, NodeIcons())
    {
        // This changes the tree and leaves the row alone. The parent's listener rebuilds the list
        // afterwards.
        deleteButton.onClick = [this] { UserEdit::remove (*parent.node, connection); };
        gotoButton.onClick = [this] { gotoTarget(); };
        deleteButton.setTooltip ("Remove the connection");
        gotoButton.setTooltip ("Show the node that it drives");

        for (auto* child : std::initializer_list<juce::Component*> { &editor, &deleteButton, &gotoButton })
            addAndMakeVisible (child);

        expressionListener.setGuard (parent.node->getLink().treeLock.get());
        expressionListener.setCallback (connection, { PropertyIds::Expression }, valuetree::AsyncMode::Asynchronously,
                                        [this] (auto&, const juce::var& expression) { expressionChanged (expression.toString()); });
        // Gives the row a height at once, so that the parent can stack it without waiting for the
        // asynchronous expression callback.
        updateHeight();
    }

    /** The target, or where the connection comes from: a container and its macro parameter, or the source in it. */
    static juce::String getConnectionText (const MacroPropertyEditor& p, const juce::ValueTree& c)
    {
        // The function is static so that rebuildConnections can compare the text with the search
        // before it makes a row. It therefore takes the lock itself.
        const TreeReader lock (*p.node);

        if (p.showsTargets)
            return c[PropertyIds::NodeId].toString() + "." + c[PropertyIds::ParameterId].toString();

        // The steps up are the list that holds the connection, the source that owns this list, the
        // list that holds the source, and the container.
        const auto source = c.getParent().getParent(), container = source.getParent().getParent();
        return container[PropertyIds::ID].toString() + "." + source[PropertyIds::ID].toString();
    }

    void updateHeight()
    {
        // The width is fixed, and the height follows the content of the property panel plus the
        // title strip. It has to be called again whenever rows of that panel are shown or hidden.
        setSize (400, editor.getPanel().getContentHeight() + rowTitleHeight);
    }

    void resized() override
    {
        auto area = getLocalBounds();
        const auto title = area.removeFromTop (rowTitleHeight);
        deleteButton.setBounds (title.withLeft (title.getRight() - rowTitleHeight).reduced (4));
        gotoButton.setBounds (2, 2, 16, 16);
        editor.setBounds (area);
        // setBounds passes a resize on only if the size differs. The panel is laid out explicitly,
        // since its rows may have changed their visibility within the same bounds.
        editor.getPanel().resized();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::white.withAlpha (0.05f));
        g.fillRoundedRectangle (getLocalBounds().toFloat(), 3.0f);

        const auto font = orva::EmbeddedFonts::getMonospacedFont (15.0f);
        const auto title = getLocalBounds().removeFromTop (rowTitleHeight).toFloat();

        if (! colour.isTransparent())
        {
            // Each bar gets half of what the text leaves free, less a gap. With a title 400 wide
            // and a text of 185, side is (400 - 185 - 15) / 2 = 100, so the bars run from 23 to
            // 103 and from 297 to 397, the left one shortened to leave room for the goto button. A
            // text that is too long gives 0 and no bars.
            const auto side = juce::jmax (0.0f, (title.getWidth() - font.getStringWidthFloat (text) - 15.0f) * 0.5f);
            const auto bars = title.reduced (3.0f, 4.0f);
            g.setColour (colour);
            g.fillRoundedRectangle (bars.withWidth (side).withTrimmedLeft (20.0f), 3.0f);
            g.fillRoundedRectangle (bars.withLeft (bars.getRight() - side), 3.0f);
        }

        g.setColour (juce::Colours::white);
        g.setFont (font);
        g.drawText (text, title, juce::Justification::centred);
    }

private:
    // Goes by the connection's NodeId, so it is the driven node in both modes, even where the
    // title names the source. Callers must expect null.
    NodeBase::Ptr findTarget() const
    {
        const TreeReader lock (*parent.node);
        const auto* network = parent.node->getNetwork();
        return network != nullptr ? network->getNodeWithId (connection[PropertyIds::NodeId].toString()) : nullptr;
    }

    /** The colour of the target, or of the nearest container around it that has one. */
    juce::Colour findTargetColour() const
    {
        const auto targetNode = findTarget();
        const TreeReader lock (*parent.node);

        // Walks outwards from the target and passes over nodes whose colour is transparent. If
        // none is found, the default colour is transparent too, and paint leaves the bars out.
        for (auto* owner = targetNode.get(); owner != nullptr; owner = owner->getParentNode())
            if (const auto found = ApiHelpers::colourFromVar (owner->getValueTree()[PropertyIds::NodeColour]); ! found.isTransparent())
                return found;

        return {};
    }

    void gotoTarget()
    {
        const auto targetNode = findTarget();
        auto* window = findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();

        if (targetNode == nullptr || window == nullptr)
            return;

        // Node and window are held in locals, so nothing of this row is needed once the panel has
        // been closed.
        window->closeModalComponent();
        window->showNode (*targetNode);
    }

    /** An expression takes the place of all other settings, whose rows are hidden. */
    void expressionChanged (const juce::String& expression)
    {
        auto replaced = DspHelpers::getRangePropertyIds();
        replaced.add (PropertyIds::Enabled);

        // Works in both directions: an expression hides these rows, and clearing it brings them
        // back. They are found by their component names, which have to equal the property ids.
        for (const auto& row : editor.getPanel().getRows())
            if (replaced.contains (juce::Identifier (row->getName())))
                row->setVisible (expression.isEmpty());

        // The order matters: first the new height, then the layout inside the row, which setSize
        // skips if the height is unchanged, and last the places of the rows below.
        updateHeight();
        resized();
        parent.layoutConnections();
    }

    // The order of the members matters: text and colour are computed from parent and connection
    // while the row is being constructed, so those two have to be declared first.
    MacroPropertyEditor& parent;
    juce::ValueTree connection;
    const juce::String text;
    const juce::Colour colour;
    PropertyEditor editor;
    orva::OrvaShapeButton deleteButton, gotoButton;
    valuetree::PropertyListener expressionListener;
};

// The scrolled area. The connection rows become its children beside the search box, so both scroll
// together, and layoutConnections sets its size.
struct MacroPropertyEditor::Content : public juce::Component
{
    Content()
    {
        const juce::Colour green (0xff90ffb1);
        search.setColour (juce::TextEditor::backgroundColourId, juce::Colours::white.withAlpha (0.2f));
        search.setColour (juce::TextEditor::focusedOutlineColourId, green);
        search.setFont (orva::EmbeddedFonts::getRegularFont (13.0f));
        search.setSelectAllWhenFocused (true);
        addAndMakeVisible (search);
    }

    void resized() override     { search.setBounds (24, 40, getWidth() - 24, 24); }

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::white);
        g.setFont (orva::EmbeddedFonts::getBoldFont (15.0f));
        g.drawText ("Connections", getLocalBounds().withHeight (35).withTrimmedTop (5), juce::Justification::centred);
        g.setColour (juce::Colours::white.withAlpha (0.6f));
        NodeIcons::draw (g, NodeIcons().createPath ("search"), { 4.0f, 44.0f, 16.0f, 16.0f });
    }

    juce::TextEditor search { "Search" };
};

//==============================================================================
MacroPropertyEditor::MacroPropertyEditor (NodeBase& n, const juce::ValueTree& d, const juce::Identifier& list)
    : node (&n), data (d), listId (list),
      showsTargets (n.asContainer() != nullptr || list == PropertyIds::ModulationTargets),
      target (showsTargets ? nullptr : readTree (n, [&] { return n.getParameter (d); })),
      propertyEditor (n, false, d),
      content (std::make_unique<Content>())
{
    content->search.addListener (this);
    // False leaves the ownership with the unique_ptr. The viewport is declared after the content
    // and so is destroyed before it.
    viewport.setViewedComponent (content.get(), false);

    addButton.setLookAndFeel (&buttonLook);
    addButton.onClick = [this] { showSourceMenu(); };

    addAndMakeVisible (propertyEditor);
    addAndMakeVisible (viewport);
    addChildComponent (addButton);
    addChildComponent (resizeCorner);
    addButton.setVisible (! showsTargets);

    // Equal limits fix the width, so the corner can drag the height only.
    const auto width = propertyEditor.getWidth() + viewport.getScrollBarThickness();
    constrainer.setMinimumWidth (width);
    constrainer.setMaximumWidth (width);
    setSize (width, propertyEditor.getHeight());
    rebuildConnections();
    // rebuildConnections fits the height only when the count differs from the last one, which
    // starts at 0. Without this call a panel that has no connections would keep the height of the
    // settings alone.
    fitHeight();

    // All lists may get a connection that concerns this one.
    const auto watched = readTree (*node, [this] { return node->getValueTree().getRoot(); });

    // Watches from the root, because what drives a parameter is stored in the lists of other
    // nodes.
    const auto watch = [&] (auto& listener, const juce::Identifier& type)
    {
        listener.setWatchedType (type);
        listener.setGuard (node->getLink().treeLock.get());
        // Asynchronous because a rebuild deletes the rows, and the change may come from a button
        // inside one of them.
        listener.setCallback (watched, valuetree::AsyncMode::Asynchronously, [this] (auto&, bool) { rebuildConnections(); });
    };

    watch (macroListener, PropertyIds::Connections);
    watch (modulationListener, PropertyIds::ModulationTargets);
}

MacroPropertyEditor::~MacroPropertyEditor()
{
    // The look and feel is a member that goes with the panel, and JUCE wants no component to refer
    // to one that is being destroyed.
    addButton.setLookAndFeel (nullptr);
}

// Showing targets, it takes the panel's own list as it is. Otherwise it goes through the lists of
// possible sources and keeps what matches the parameter. The result ignores the search text, since
// the height depends on the full count.
std::vector<juce::ValueTree> MacroPropertyEditor::findConnections() const
{
    std::vector<juce::ValueTree> connections;
    const TreeReader lock (*node);

    const auto addFrom = [&] (const juce::ValueTree& list)
    {
        // The target is null when targets are shown, and the first condition keeps it from being
        // used then. In the other mode this runs only after the null check below.
        for (const auto& connection : list)
            if (showsTargets || target->matchesConnection (connection))
                connections.push_back (connection);
    };

    if (showsTargets)
    {
        addFrom (data.getChildWithName (listId));
    }
    else if (const auto* network = node->getNetwork(); network != nullptr && target != nullptr)
    {
        // The list of such a macro parameter can also hold connections to other parameters, which
        // is why addFrom compares each one.
        for (const auto* macro : target->getConnectedMacroParameters())
            addFrom (macro->getConnectionTree());

        // Modulation sources are looked for in the whole network. Nodes that are not in the graph
        // at present are left out.
        for (const auto& source : network->getNodes())
            if (network->isInGraph (*source))
                addFrom (source->getValueTree().getChildWithName (PropertyIds::ModulationTargets));
    }

    return connections;
}

// Does nothing if the caller is not inside a ScrollableParent. The caller's bounds are converted
// to that parent's coordinates before they are handed over.
void MacroPropertyEditor::show (juce::Component& caller, const juce::String& title, NodeBase& node, const juce::ValueTree& data, const juce::Identifier& listId)
{
    if (auto* parent = caller.findParentComponentOfClass<DspNetworkGraph::ScrollableParent>())
    {
        auto editor = std::make_unique<MacroPropertyEditor> (node, data, listId);
        editor->setName (title);
        parent->showModalComponent (std::move (editor), parent->getLocalArea (&caller, caller.getLocalBounds()));
    }
}

// With targets shown, 3 connections ask for 110 * 3 + 100 = 430 below the settings, and from 6 on
// the limit of 700 applies. The add button takes another 32. Until the panel has a parent nothing
// else limits it, so parentHierarchyChanged calls this again.
void MacroPropertyEditor::fitHeight()
{
    const auto number = static_cast<int> (numConnections);
    const auto wanted = propertyEditor.getHeight() + (number == 0 ? 10 : juce::jmin (110 * number + 100, 700)) + (showsTargets ? 0 : 32);
    const auto* parent = findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();
    setSize (getWidth(), parent != nullptr ? juce::jmin (wanted, parent->getLargestPanelHeight()) : wanted);
}

void MacroPropertyEditor::rebuildConnections()
{
    // The old rows go first, which also takes them out of the content, and new ones are made even
    // for connections that have stayed.
    rows.clear();
    const auto connections = findConnections();

    // The first ones come while the panel is open.
    if (std::exchange (numConnections, connections.size()) != connections.size())
        fitHeight();

    for (const auto& connection : connections)
        if (searchText.isEmpty() || ConnectionEditor::getConnectionText (*this, connection).toLowerCase().contains (searchText))
            content->addAndMakeVisible (*rows.emplace_back (std::make_unique<ConnectionEditor> (*this, connection)));

    layoutConnections();
    // Called explicitly because the viewport and the corner depend on the count, which can change
    // while a small window keeps the panel at the same size.
    resized();
}

// Stacks the rows with gaps of 10. Heights of 100 and 60 put them at 84 and 194 and make the
// content 264 high.
void MacroPropertyEditor::layoutConnections()
{
    auto y = contentTop;

    for (const auto& row : rows)
    {
        row->setTopLeftPosition (0, y);
        y += row->getHeight() + 10;
    }

    content->setSize (propertyEditor.getWidth(), y);
}

void MacroPropertyEditor::resized()
{
    // Goes by the full count, so a search without a match leaves the viewport, and the search box
    // in it, on screen.
    viewport.setVisible (numConnections > 0);
    resizeCorner.setVisible (numConnections > 2);

    auto area = getLocalBounds();
    area.removeFromTop (propertyEditor.getHeight());

    // The button takes its strip before the viewport gets the rest. The other way round they would
    // overlap.
    if (! showsTargets)
        addButton.setBounds (area.removeFromBottom (32));

    viewport.setBounds (area);
    const auto thickness = viewport.getScrollBarThickness();
    resizeCorner.setBounds (getLocalBounds().removeFromBottom (thickness).removeFromRight (thickness));
}

void MacroPropertyEditor::textEditorTextChanged (juce::TextEditor& search)
{
    // Kept in lower case because rebuildConnections compares it with lower-case texts. This makes
    // the search ignore case.
    searchText = search.getText().toLowerCase();
    rebuildConnections();
}

//==============================================================================
/** Offers the sources that can drive the parameter: macro parameters and modulation sources of the containers around the node, the nearest first. */
void MacroPropertyEditor::showSourceMenu()
{
    if (target == nullptr)
        return;

    struct Source
    {
        juce::String text;
        juce::var description;
    };

    std::vector<Source> macros, modulators;

    {
        // The lock covers the gathering alone. Texts and descriptions are copied into the two
        // lists, so the open menu does not read the tree.
        const TreeReader lock (*node);

        for (auto* parent = node->getParentNode(); parent != nullptr; parent = parent->getParentNode())
        {
            const auto& id = parent->getNodeId();

            // Looks at the children of each container on the way up, so siblings of the node and
            // of the containers around it are offered.
            for (const auto& child : parent->asContainer()->getChildren())
                if (const auto* source = child->asModulationSource(); source != nullptr && source->isModulationSource())
                    modulators.push_back ({ id + ": " + child->getNodeId(), DspHelpers::createDragDescription (child->getNodeId(), {}, true) });

            for (const auto& parameter : parent->getParameters())
                if (const auto description = DspHelpers::createDragDescription (id, parameter->getParameterId(), false); target->canFollow (description))
                    macros.push_back ({ id + ": " + parameter->getParameterId(), description });
        }
    }

    // The ranges tell the two kinds apart in a single result, and 0 remains free for a dismissed
    // menu. The macro parameters must stay below 3000 entries, or their ids would run into those
    // of the modulators.
    constexpr auto firstMacro = 9000, firstModulator = 12000;
    juce::PopupMenu menu;
    menu.setLookAndFeel (&getLookAndFeel());

    const auto addSources = [&] (const char* title, const std::vector<Source>& sources, int firstId)
    {
        if (! sources.empty())
            menu.addSectionHeader (title);

        // The ids run in step with the index, which the callback relies on to find the entry
        // again.
        for (const auto& source : sources)
            menu.addItem (firstId++, source.text);
    };

    addSources ("Connect to Macro Parameter", macros, firstMacro);
    addSources ("Connect to Modulation", modulators, firstModulator);

    // The callback captures the parameter, the node and both lists instead of the panel, which may
    // have been closed by the time an entry is chosen.
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (addButton).withParentComponent (getTopLevelComponent()),
                        [parameter = target, n = node, macros, modulators] (int result)
    {
        if (result == 0)
            return;

        // The id minus the start of its range is the index: 9002 means macros[2], and 12001 means
        // modulators[1].
        const auto& sources = result >= firstModulator ? modulators : macros;
        const UserEdit edit (*n);
        parameter->addConnectionFrom (sources[static_cast<size_t> (result - (result >= firstModulator ? firstModulator : firstMacro))].description);
    });
}

} // namespace scriptnode
