/*
 * Checks how modules and chains are written to value trees and rebuilt from them, and what a
 * chain's handler tells its listeners as modules are added, moved and cleared. The small helpers
 * turn trees and child lists into strings, so that one comparison covers both content and order.
 * The restoring and changing tests build a chain of the same shape and then branch into subcases.
 * Doctest runs the test case again from its top for each subcase, so none sees what another did to
 * the chain.
 */
#include <doctest/doctest.h>
#include "tests/core/TestModules.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"

using namespace orva;
using namespace orva::test;

namespace
{
    juce::String toText (const juce::ValueTree& tree)
    {
        return tree.toXmlString (juce::XmlElement::TextFormat().singleLine().withoutHeader());
    }

    /** The ids of a chain's children. */
    juce::String getChildIds (const Processor& p)
    {
        juce::StringArray ids;

        for (int i = 0; i < p.getNumChildProcessors(); ++i)
            ids.add (p.getChildProcessor (i)->getId());

        return ids.joinIntoString (" ");
    }

    // 0.25 has an exact float form, so the tests can compare a restored intensity with == and need
    // no tolerance. It also differs from 1.0, the intensity a module has when no state reached it.
    juce::ValueTree createProcessorTree (const juce::String& type, const juce::String& id)
    {
        return { "Processor", { { "Type", type }, { "ID", id }, { "Intensity", 0.25 } } };
    }
}

TEST_CASE ("A new module's value tree")
{
    HeadlessInstance instance;
    const TestModule module (&instance, "My Module");

    // The whole text is compared, so the order of the properties and the presence of an empty
    // ChildProcessors node count as well.
    CHECK (toText (module.exportAsValueTree()) == R"(<Processor Type="Test" ID="My Module" Bypassed="0"><EditorStates BodyShown="1" Visible="1" Solo="0"/><ChildProcessors/></Processor>)");
    CHECK (module.getIdentifierForParameterIndex (0) == juce::Identifier ("Value"));
    CHECK (module.getIdentifierForParameterIndex (-1).isNull());
    CHECK (module.getIdentifierForParameterIndex (1).isNull());
}

TEST_CASE ("Old ids stay readable for those who hold them")
{
    HeadlessInstance instance;
    TestModule module (&instance, "First");
    // This is a reference, not a copy: the string behind it has to outlive the renaming below and
    // keep its old text.
    const auto& first = module.getId();
    module.setId ("Second", juce::dontSendNotification);

    CHECK (first == "First");
    CHECK (module.getId() == "Second");
}

TEST_CASE ("A chain is refilled from its tree")
{
    registerTestModules();
    HeadlessInstance instance;
    TestModule owner (&instance, "Owner");
    ModulatorChain chain (&instance, "Chain", 4, Modulation::GainMode, &owner);

    // Puts the given trees under a ChildProcessors node, as in an exported module. Bypassed is set
    // too, so a test can tell whether the chain's own properties were taken over.
    const auto restore = [&] (std::initializer_list<juce::ValueTree> children)
    {
        juce::ValueTree childTrees ("ChildProcessors", {}, children);
        chain.restoreFromValueTree ({ "Processor", { { "Bypassed", true } }, { childTrees } });
    };

    // The cast isn't checked: the index must be that of an existing child that is a Modulation, or
    // this dereferences null.
    const auto getIntensity = [&] (int index) { return dynamic_cast<Modulation*> (chain.getChildProcessor (index))->getIntensity(); };

    SUBCASE ("completely")
    {
        restore ({ createProcessorTree ("LFO", "A"), createProcessorTree ("Velocity", "B"), createProcessorTree ("SimpleEnvelope", "C") });
        CHECK (getChildIds (chain) == "A B C");
        CHECK (getIntensity (2) == 0.25f);
        CHECK (chain.isBypassed());

        const auto exported = chain.exportAsValueTree();
        // The copy has the same id and settings as the first chain, so a difference between the
        // two exports can only come from restoring.
        ModulatorChain copy (&instance, "Chain", 4, Modulation::GainMode, &owner);
        copy.restoreFromValueTree (exported);
        CHECK (copy.exportAsValueTree().isEquivalentTo (exported));
    }

    SUBCASE ("up to an unknown type")
    {
        // Refilling stops at the unknown type, so the valid "C" after it isn't created either. "A"
        // exists but keeps its intensity of 1.0 instead of the tree's 0.25: the states don't reach
        // the children already made.
        restore ({ createProcessorTree ("LFO", "A"), createProcessorTree ("Unheard", "B"), createProcessorTree ("LFO", "C") });
        CHECK (getChildIds (chain) == "A");
        CHECK (getIntensity (0) == 1.0f);
    }

    SUBCASE ("with one state for all of the same id")
    {
        // Both modules are created, but states are found by id, and the first match wins: the
        // second module gets 0.25, not the 0.75 in its own tree.
        auto second = createProcessorTree ("LFO", "A");
        second.setProperty ("Intensity", 0.75, nullptr);
        restore ({ createProcessorTree ("LFO", "A"), second });
        CHECK (getIntensity (1) == 0.25f);
    }

    SUBCASE ("from nothing")
    {
        // Fills and bypasses the chain first. The bare tree then has to undo both, so missing
        // properties and children mean defaults, not "leave as it is".
        restore ({ createProcessorTree ("LFO", "A") });
        chain.restoreFromValueTree (juce::ValueTree ("Processor"));
        CHECK (chain.getNumChildProcessors() == 0);
        CHECK_FALSE (chain.isBypassed());
    }
}

//==============================================================================
namespace
{
    // Writes down what it hears, in order. A change becomes the event's number followed by the
    // module's id, such as "0B" for adding B, or the number alone if the event has no module. The
    // log is held by reference and must outlive the witness.
    struct Witness : Chain::Handler::Listener, Processor::DeleteListener
    {
        explicit Witness (juce::StringArray& l) : log (l) {}

        void processorChanged (EventType event, Processor* p) override
        {
            log.add (juce::String (static_cast<int> (event)) + (p != nullptr ? p->getId() : juce::String()));
        }

        void processorDeleted (Processor* p) override    { log.add ("deleted " + p->getId()); }
        void rebuildRequested (bool) override            {}

        juce::StringArray& log;
    };
}

TEST_CASE ("Changing a chain")
{
    HeadlessInstance instance;
    TestModule owner (&instance, "Owner");
    ModulatorChain chain (&instance, "Chain", 4, Modulation::GainMode, &owner);
    auto& handler = *chain.getHandler();

    juce::StringArray log;
    Witness witness (log);
    handler.addListener (&witness);
    // Added twice on purpose: the log below has one entry for each change, so a listener counts
    // once.
    handler.addListener (&witness);

    {
        // This listener dies while still registered. The additions that follow have to pass it
        // over.
        Witness gone (log);
        handler.addListener (&gone);
    }

    const auto add = [&] (const juce::String& id, Processor* sibling)
    {
        auto modulator = std::make_unique<TestTimeVariant> (&instance, id, Modulation::GainMode);
        // The pointer is taken before ownership moves to the handler; afterwards the unique_ptr is
        // empty.
        auto* result = modulator.get();
        result->addDeleteListener (&witness);
        handler.add (std::move (modulator), sibling);
        return result;
    };

    // Without a sibling, B goes to the end. A goes before B. The owner is no child of this chain,
    // so C is put at the end as well, which gives "A B C".
    auto* b = add ("B", nullptr);
    add ("A", b);
    add ("C", &owner);
    CHECK (getChildIds (chain) == "A B C");
    CHECK (b->getParentProcessor() == &chain);
    CHECK (log.joinIntoString (" ") == "0B 0A 0C");
    log.clear();

    SUBCASE ("moves a module to another chain")
    {
        ModulatorChain other (&instance, "Other", 4, Modulation::GainMode, &owner);
        // remove() hands ownership back, and add() takes it, so B is never deleted on the way: the
        // log shows "1B" and no "deleted B". The other chain's addition isn't logged because the
        // witness listens to the first handler only.
        other.getHandler()->add (handler.remove (b), nullptr);
        CHECK (getChildIds (chain) == "A C");
        CHECK (getChildIds (other) == "B");
        CHECK (log.joinIntoString (" ") == "1B");
        other.getHandler()->clearAsync (nullptr);
    }

    SUBCASE ("empties it at once and deletes later")
    {
        // The chain is empty as soon as clear() returns, while the modules die later. The wait
        // watches B alone, yet the log must then also hold C, so the three have to be deleted
        // together.
        WeakReference<Processor> weakB (b);
        handler.clear();
        CHECK (chain.getNumChildProcessors() == 0);
        CHECK_FALSE (chain.hasTimeVariants());
        CHECK (waitUntil ([&] { return weakB == nullptr; }));
        CHECK (log.joinIntoString (" ") == "3 deleted A deleted B deleted C");
    }

    // Runs after either subcase: removing something that isn't in the chain gives null and takes
    // no ownership.
    CHECK (handler.remove (&owner) == nullptr);
}
