#include "nodes/network/EditHistory.h"

namespace scriptnode
{

EditHistory::State::State (const juce::ValueTree& tree) : children (tree.begin(), tree.end())
{
    for (int i = 0; i < tree.getNumProperties(); ++i)
        properties.set (tree.getPropertyName (i), tree[tree.getPropertyName (i)]);
}

EditHistory::Known EditHistory::look (const juce::ValueTree& tree)
{
    Known known { tree, State (tree), {} };

    for (const auto& child : known.state.children)
        known.children.push_back (look (child));

    return known;
}

//==============================================================================
void EditHistory::startRecording (std::span<const juce::ValueTree> roots)
{
    knownRoots.clear();

    for (const auto& root : roots)
        knownRoots.push_back (look (root));
}

EditHistory::Step EditHistory::findChanges (std::span<const juce::ValueTree> roots)
{
    compare (std::exchange (knownRoots, {}), roots);

    // One may have moved into another that has moved as well.
    while (! found.empty())
    {
        const auto tree = found.back();
        found.pop_back();

        if (const auto known = std::find_if (lost.begin(), lost.end(), [&] (auto& k) { return k.tree == tree; }); known != lost.end())
        {
            const auto before = std::move (*known);
            lost.erase (known);
            compare ({ before }, { &tree, 1 });
        }
        else
        {
            addNew (tree);
        }
    }

    lost.clear();
    return std::exchange (changes, {});
}

void EditHistory::revert (std::span<const juce::ValueTree> roots)
{
    restore (findChanges (roots), true);
}

void EditHistory::stopRecording (std::span<const juce::ValueTree> roots)
{
    auto newChanges = findChanges (roots);

    if (newChanges.empty())
        return;

    steps.resize (numDone);

    if (std::exchange (isNewStep, false) || steps.empty())
        steps.emplace_back();

    auto& step = steps.back();

    for (auto& change : newChanges)
        if (const auto earlier = std::find_if (step.begin(), step.end(), [&] (auto& c) { return c.tree == change.tree; }); earlier != step.end())
            earlier->after = std::move (change.after);
        else
            step.push_back (std::move (change));

    if (steps.size() > maxSteps)
        steps.erase (steps.begin());

    numDone = steps.size();
}

void EditHistory::compare (const std::vector<Known>& before, std::span<const juce::ValueTree> after)
{
    // Nearly always they are the same, in the same order.
    std::vector<const Known*> left;

    for (size_t i = 0; i < before.size(); ++i)
        left.push_back (&before[i]);

    for (size_t i = 0; i < after.size(); ++i)
    {
        const auto isSame = [&] (const Known* known) { return known != nullptr && known->tree == after[i]; };
        const auto place = i < left.size() && isSame (left[i]) ? left.begin() + static_cast<std::ptrdiff_t> (i) : std::find_if (left.begin(), left.end(), isSame);

        if (place == left.end())
        {
            found.push_back (after[i]);
            continue;
        }

        const auto& known = *std::exchange (*place, nullptr);
        add (known.tree, known.state);
        compare (known.children, Trees (known.tree.begin(), known.tree.end()));
    }

    for (const auto* known : left)
        if (known != nullptr)
            lost.push_back (*known);
}

/** Notes the tree if it has changed. */
void EditHistory::add (const juce::ValueTree& tree, const std::optional<State>& before)
{
    if (State after (tree); ! before.has_value() || after.properties != before->properties || after.children != before->children)
        changes.push_back ({ tree, before, std::move (after) });
}

void EditHistory::addNew (const juce::ValueTree& tree)
{
    add (tree, {});

    for (const auto& child : tree)
        found.push_back (child);
}

//==============================================================================
void EditHistory::clear()
{
    steps.clear();
    numDone = 0;
}

bool EditHistory::undo()
{
    if (numDone == 0)
        return false;

    isNewStep = true;
    restore (steps[--numDone], true);
    return true;
}

bool EditHistory::redo()
{
    if (numDone == steps.size())
        return false;

    isNewStep = true;
    restore (steps[numDone++], false);
    return true;
}

static void setChildren (juce::ValueTree parent, const std::vector<juce::ValueTree>& children)
{
    for (int i = parent.getNumChildren(); --i >= 0;)
        if (std::find (children.begin(), children.end(), parent.getChild (i)) == children.end())
            parent.removeChild (i, nullptr);

    for (int i = 0; i < static_cast<int> (children.size()); ++i)
    {
        const auto& child = children[static_cast<size_t> (i)];

        if (parent.getChild (i) == child)
            continue;

        child.getParent().removeChild (child, nullptr);
        parent.addChild (child, i, nullptr);
    }
}

/** Only what the step has changed: the other properties may have got new values since. */
static void setProperties (juce::ValueTree tree, const juce::NamedValueSet& present, const juce::NamedValueSet& wanted)
{
    for (const auto& [id, value] : present)
        if (! wanted.contains (id))
            tree.removeProperty (id, nullptr);

    for (const auto& [id, value] : wanted)
        if (const auto* old = present.getVarPointer (id); old == nullptr || ! old->equalsWithSameType (value))
            tree.setProperty (id, value, nullptr);
}

void EditHistory::restore (const Step& step, bool isBack)
{
    // Others answer to a change by changing more, such as the channels of neighbours: the second time all have their place.
    for (int i = 0; i < 2; ++i)
    {
        // A tree that the step has made is left alone when it goes, and is what it was when it comes back.
        for (const auto& [tree, before, after] : step)
            if (const auto wanted = isBack ? before : std::optional (after); wanted.has_value() && (! before.has_value() || before->children != after.children))
                setChildren (tree, wanted->children);

        for (const auto& [tree, before, after] : step)
            if (before.has_value())
                setProperties (tree, isBack ? after.properties : before->properties, isBack ? before->properties : after.properties);
            else if (! isBack)
                setProperties (tree, State (tree).properties, after.properties);
    }
}

} // namespace scriptnode
