#include "base/trees/ValueTreeConversion.h"
#include "base/trees/ValueTreeListeners.h"
#include "tests/support/Messages.h"

#include <doctest/doctest.h>
#include <thread>

using namespace orva;
using namespace orva::valuetree;
using juce::Identifier;
using juce::ValueTree;
using juce::var;
using test::pumpMessages;

namespace
{
using Log = juce::StringArray;

const PropertyIds ids { "a", "b" };

PropertyListener::Callback logProperties (Log& log)
{
    return [&log] (const Identifier& id, const var& value) { log.add (id + "=" + value.toString()); };
}

ChildListener::Callback logChildren (Log& log)
{
    return [&log] (const ValueTree& child, bool wasAdded) { log.add ((wasAdded ? "+" : "-") + child.getType()); };
}

/** The entries since the last call. */
Log take (Log& log)
{
    return std::exchange (log, {});
}
} // namespace

TEST_CASE ("a property listener reports as its mode says")
{
    ValueTree tree ("Tree", { { "a", 1 } });
    tree.appendChild (ValueTree ("Child"), nullptr);
    Log log;
    PropertyListener listener;

    auto change = [&]
    {
        for (int i = 2; i < 5; ++i)
            tree.setProperty ("b", i, nullptr);

        tree.setProperty ("a", 9, nullptr);
        tree.setProperty ("other", 1, nullptr);
        tree.getChild (0).setProperty ("a", 1, nullptr);
    };

    SUBCASE ("at once")
    {
        listener.setCallback (tree, ids, AsyncMode::Synchronously, logProperties (log));
        CHECK (take (log) == Log { "a=1", "b=" });
        change();
        CHECK (take (log) == Log { "b=2", "b=3", "b=4", "a=9" });
    }

    SUBCASE ("later, each property once with its last value")
    {
        listener.setCallback (tree, ids, AsyncMode::Asynchronously, logProperties (log));
        pumpMessages (10);
        CHECK (take (log) == Log { "a=1", "b=" });
        change();
        CHECK (log.isEmpty());
        pumpMessages (10);
        CHECK (take (log) == Log { "b=4", "a=9" });
    }

    SUBCASE ("later, all in one")
    {
        listener.setCallback (tree, ids, AsyncMode::Coallescated, logProperties (log));
        change();
        pumpMessages (10);
        CHECK (take (log) == Log { "Coallescated=" });
    }

    SUBCASE ("of the tree it was moved to")
    {
        ValueTree other ("Tree");
        listener.setCallback (tree, ids, AsyncMode::Synchronously, logProperties (log));
        listener.setCallback (other, ids, AsyncMode::Synchronously, logProperties (log));
        take (log);
        tree.setProperty ("a", 5, nullptr);
        other.setProperty ("a", 6, nullptr);
        CHECK (take (log) == Log { "a=6" });
    }
}

TEST_CASE ("deferred listeners don't answer their own changes, but hear other threads")
{
    ValueTree tree ("Tree", { { "a", 1 } });
    int numCalls = 0;
    PropertyListener listener;

    listener.setCallback (tree, { "a" }, AsyncMode::Asynchronously, [&] (const Identifier&, const var& value)
    {
        if (++numCalls == 1)
        {
            tree.setProperty ("a", (int) value + 1, nullptr);
            std::thread ([&] { tree.setProperty ("a", 100, nullptr); }).join(); // must not wait for this callback
        }
    });

    pumpMessages (20);
    CHECK (numCalls == 2);
}

TEST_CASE ("a listener that is gone hears nothing")
{
    ValueTree tree ("Tree"), parentless ("Tree");
    Log log;

    auto properties = std::make_unique<PropertyListener>();
    auto children = std::make_unique<ChildListener>();
    auto removal = std::make_unique<RemoveListener>();
    properties->setCallback (tree, ids, AsyncMode::Asynchronously, logProperties (log));
    children->setCallback (tree, AsyncMode::Asynchronously, logChildren (log));
    removal->setCallback (parentless, AsyncMode::Synchronously, false, [&] (ValueTree&) { log.add ("removed"); });
    tree.appendChild (ValueTree ("Child"), nullptr);

    properties.reset();
    children.reset();
    removal.reset();
    tree.appendChild (parentless, nullptr);
    pumpMessages (10);
    tree.removeAllChildren (nullptr);
    CHECK (log.isEmpty());
}

TEST_CASE ("child and recursive listeners")
{
    ValueTree tree ("Root", {}, { ValueTree ("Nodes", {}, { ValueTree ("Old") }), ValueTree ("Other") });
    auto nodes = tree.getChild (0), other = tree.getChild (1);
    Log log;

    auto change = [&]
    {
        nodes.appendChild (ValueTree ("New"), nullptr);
        nodes.removeChild (nodes.getChildWithName ("New"), nullptr);
        other.appendChild (ValueTree ("Unseen"), nullptr);
    };

    SUBCASE ("report children at once")
    {
        ChildListener listener;
        listener.setCallback (nodes, AsyncMode::Synchronously, logChildren (log));
        change();
        CHECK (log == Log { "+Old", "+New", "-New" });
    }

    SUBCASE ("report children later")
    {
        ChildListener listener;
        listener.setCallback (nodes, AsyncMode::Asynchronously, logChildren (log));
        change();
        CHECK (log.isEmpty());
        pumpMessages (10);
        CHECK (log == Log { "+Old", "+New", "-New" });
    }

    SUBCASE ("report children of one type of tree at any depth")
    {
        RecursiveTypedChildListener listener;
        listener.setWatchedType ("Nodes");
        listener.setCallback (tree, AsyncMode::Synchronously, logChildren (log));
        change();
        CHECK (log == Log { "+Nodes", "+Other", "+New", "-New" });
    }

    SUBCASE ("report properties at any depth")
    {
        RecursivePropertyListener listener;
        listener.setCallback (tree, ids, [&] (const ValueTree& t, const Identifier& id) { log.add (t.getType() + "." + id); });
        nodes.getChild (0).setProperty ("a", 1, nullptr);
        nodes.getChild (0).setProperty ("c", 1, nullptr);
        CHECK (log == Log { "Old.a" });
    }
}

TEST_CASE ("a remove listener")
{
    ValueTree leaf ("Leaf"), branch ("Branch", {}, { leaf }), trunk ("Trunk", {}, { branch }), root ("Root", {}, { trunk });
    leaf = branch.getChild (0);
    Log log;
    RemoveListener listener;
    const auto logRemoval = [&] (ValueTree& t) { log.add (t.getType().toString()); };

    SUBCASE ("reports its own tree")
    {
        listener.setCallback (leaf, AsyncMode::Synchronously, false, logRemoval);
        trunk.removeChild (branch, nullptr);
        CHECK (log.isEmpty());
        branch.removeChild (leaf, nullptr);
        CHECK (log == Log { "Leaf" });
    }

    SUBCASE ("reports trees above it, below the root")
    {
        listener.setCallback (leaf, AsyncMode::Synchronously, true, logRemoval);
        branch.removeChild (leaf, nullptr);
        branch.appendChild (leaf, nullptr);
        CHECK (log.isEmpty());
        trunk.removeChild (branch, nullptr);
        CHECK (log == Log { "Branch" });
    }

    SUBCASE ("waits for a tree that has no parent yet")
    {
        ValueTree added ("Added");
        listener.setCallback (added, AsyncMode::Asynchronously, false, logRemoval);
        root.appendChild (added, nullptr);
        pumpMessages (10);
        root.removeChild (added, nullptr);
        CHECK (log.isEmpty());
        pumpMessages (10);
        CHECK (log == Log { "Added" });
    }
}

TEST_CASE ("objects become trees and trees objects")
{
    const auto object = juce::JSON::parse (R"({"a": 1, "b": "text", "list": [1, 2], "c": {"d": 2}})");
    ValueTree tree ("Tree");
    convertDynamicObjectToValueTree (tree, object);
    CHECK (tree.isEquivalentTo (ValueTree ("Tree", { { "a", 1 }, { "b", "text" } }, { ValueTree ("list"), ValueTree ("c", { { "d", 2 } }) })));

    tree.appendChild (ValueTree ("c", { { "e", 3 } }), nullptr);
    var back (new juce::DynamicObject());
    convertValueTreeToDynamicObject (back, tree);
    CHECK (juce::JSON::toString (back, true) == R"({"a": 1, "b": "text", "list": {}, "c": {"e": 3}})");

    var noObject (5);
    convertValueTreeToDynamicObject (noObject, tree);
    convertDynamicObjectToValueTree (tree, noObject);
    convertDynamicObjectToValueTree ({}, object);
}
