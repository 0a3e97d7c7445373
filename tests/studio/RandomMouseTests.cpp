#include "base/system/WindowManagerNames.h"
#include "nodes/NodeFactories.h"
#include "tests/studio/EditedGraph.h"
#include "tests/support/player/RunLength.h"

using namespace scriptnode;
using scriptnode::test::EditedGraph;
using scriptnode::test::TestGraph;

namespace
{

/** Before JUCE looks for the names. */
[[maybe_unused]] const auto isReadyForWindows = [] { orva::registerWindowManagerNames(); return true; }();

/** Somebody who has no idea what the editor is for. */
class RandomUser
{
public:
    RandomUser (EditedGraph& e, juce::int64 seed) : edited (e), random (seed) {}

    void act()
    {
        auto& window = *edited.window;

        switch (random.nextInt (10))
        {
            case 0:     window.turnWheel (window, pickPlace(), random.nextFloat() - 0.5f); break;
            case 1:     random.nextInt (4) == 0 ? typeText() : typeKey(); break;
            case 2:     edited.editor.closeModalComponent(); break;
            case 3:     addNode(); break;
            case 4:     window.drag (window, pickPlace(), pickPlace(), getButton()); break;
            case 5:     edited.dragTo (pickNode(), *edited.window, pickPlace(), getButton().withoutMouseButtons()); break;
            case 6:     edited.view (pickNode()).handleContextMenuResult (NodeComponent::ExportSnippet + random.nextInt (12)); break;
            default:    window.click (window, pickPlace(), getButton()); break;
        }
    }

private:
    juce::Point<float> pickPlace()      { return { random.nextFloat() * 1200.0f, random.nextFloat() * 900.0f }; }

    juce::ModifierKeys getButton()
    {
        using Keys = juce::ModifierKeys;
        const auto button = random.nextInt (4) == 0 ? Keys::rightButtonModifier : Keys::leftButtonModifier;
        constexpr int keys[] { 0, 0, 0, Keys::shiftModifier, Keys::ctrlModifier, Keys::altModifier };
        return Keys (button | keys[random.nextInt (6)]);
    }

    void typeKey()
    {
        const int keys[] { juce::KeyPress::returnKey, juce::KeyPress::escapeKey, juce::KeyPress::upKey, juce::KeyPress::downKey, juce::KeyPress::tabKey,
                               juce::KeyPress::deleteKey, 'a', 'c', 'o', 'r', '1', '-', '.' };
        const auto key = keys[random.nextInt (juce::numElementsInArray (keys))];
        edited.window->pressKey ({ key, 0, static_cast<juce::juce_wchar> (key < 128 ? key : 0) });
    }

    /** Into whatever has the keyboard: a search, the name of a node, a number. */
    void typeText()
    {
        for (const auto letter : std::string (std::array { "a.b", "gain", "-0.5", "1e99", "input * 2", "" }[static_cast<size_t> (random.nextInt (6))]))
            edited.window->pressKey ({ letter, 0, static_cast<juce::juce_wchar> (letter) });

        edited.window->pressKey (juce::KeyPress (juce::KeyPress::returnKey));
    }

    void addNode()
    {
        auto* popup = dynamic_cast<KeyboardPopup*> (edited.editor.getModalComponent());
        const auto* factory = getNodeFactories()[static_cast<size_t> (random.nextInt (static_cast<int> (getNodeFactories().size())))];

        if (popup != nullptr && ! factory->getItems().empty())
            popup->addNodeAndClose (factory->getId() + "." + factory->getItems()[static_cast<size_t> (random.nextInt (static_cast<int> (factory->getItems().size())))].id);
    }

    juce::String pickNode()
    {
        juce::StringArray ids;

        {
            const TreeReader lock (*edited.graph.network);

            for (const auto& node : edited.graph.network->getNodes())
                if (edited.editor.getGraph().findComponent (*node) != nullptr)
                    ids.add (node->getNodeId());
        }

        return ids[random.nextInt (ids.size())];
    }

    EditedGraph& edited;
    juce::Random random;
};

} // namespace

TEST_CASE ("graph editor: random clicks, drags and keys while notes sound")
{
    // CTest runs it once more as "studio_mouse", with a display.
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        return;

    const auto seed = orva::test::randomTestSeed();
    CAPTURE (seed);

    EditedGraph edited ({ "core.oscillator", "container.chain", "core.peak", "core.gain", "container.split", "core.ramp" }, true, true);
    std::atomic<bool> isDone { false };
    std::atomic<int> numBlocks { 0 };

    std::thread audio ([&]
    {
        for (; ! isDone; ++numBlocks)
        {
            const KillStateHandler::ScopedAudioThread audioThread (edited.graph.instance.getKillStateHandler());

            if (numBlocks % 100 == 0)
                edited.graph.network->startVoice (numBlocks / 100 % 8, { OrvaEvent::Type::NoteOn, 60, 100 });

            edited.graph.render (256, numBlocks % 8);
            juce::Thread::sleep (1);
        }
    });

    // A script that changes the graph as well
    std::thread script ([&]
    {
        for (juce::Random random (seed); ! isDone; juce::Thread::sleep (5))
            NetworkEdit::run (edited.graph.network->getLink(), [&] (DspNetwork& network)
            {
                const auto& nodes = network.getNodes();
                const auto pick = [&] { return nodes[static_cast<size_t> (random.nextInt (static_cast<int> (nodes.size())))]; };
                const auto node = pick();

                switch (random.nextInt (5))
                {
                    case 0:     node->setBypassed (random.nextBool()); break;
                    case 1:     juce::ValueTree (node->getValueTree()).setProperty (PropertyIds::ShowParameters, random.nextBool(), nullptr); break;
                    case 2:     if (const auto created = network.create ("core.gain", "script")) created->setParent (random.nextBool() ? juce::var (node.get()) : juce::var(), 0); break;
                    case 3:     if (random.nextInt (100) == 0) node->setParent (pick().get(), 0); break;        // or out of the graph
                    default:    for (const auto& parameter : node->getParameters()) parameter->setValueAndStoreAsync (random.nextDouble()); break;
                }
            });
    });

    RandomUser user (edited, seed);

    for (const auto end = juce::Time::getMillisecondCounter() + static_cast<juce::uint32> (orva::test::randomTestSeconds() * 1000.0); juce::Time::getMillisecondCounter() < end;)
    {
        user.act();
        orva::test::pumpMessages (2);
    }

    isDone = true;
    audio.join();
    script.join();
    juce::PopupMenu::dismissAllActiveMenus();
    edited.wait();
    CHECK (numBlocks > 20);

    // The graph can be saved, opened and played, whatever is left of it.
    const auto saved = edited.graph.network->copyTree();
    TestGraph restored (saved, true);
    restored.network->startVoice (0, { OrvaEvent::Type::NoteOn, 60, 100 });
    restored.render (512, 0);
    CHECK (EditedGraph::describeNodes (*restored.network->getRootNode()) == edited.describe());
}
