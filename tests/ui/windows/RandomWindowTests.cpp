#include "core/tree/ProcessorIterator.h"
#include "sampler/Sampler.h"
#include "tests/support/Messages.h"
#include "tests/support/Mouse.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/Pictures.h"
#include "tests/support/player/RunLength.h"
#include "tests/ui/AllModules.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/windows/OtherProgram.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/widgets/MouseCallbackComponent.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{
    /** The instrument "All Modules" with a window that is used at random. */
    struct UsedInterface : private MouseCallbackComponent::Listener
    {
        UsedInterface() : instance (makeParts())
        {
            auto& root = test::loadAllModules (instance);

            // The real mouse would be over a widget.
            juce::Desktop::getInstance().getMainMouseSource().setScreenPosition ({ 1270.0f, 1010.0f });

            script = TypedProcessorList<JavascriptMidiProcessor> (&root).getNextProcessor();

            const auto panel = script->getScriptingContent()->getComponentWithName ("Panel");
            panel->setScriptObjectPropertyWithChangeMessage ("allowDragging", true);
            panel->setScriptObjectPropertyWithChangeMessage ("allowCallbacks", "Clicks Only");
            open();
        }

        ~UsedInterface() override
        {
            close();
            juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);     // as the last editor does
        }

        static ControllerParts makeParts()
        {
            auto parts = test::WidgetTestInstance::createParts();
            addSamplerParts (parts);
            return parts;
        }

        void open()
        {
            interface = std::make_unique<ScriptContentComponent> (script);
            interface->setSize (900, 900);
            window = std::make_unique<test::OffscreenWindow> (*interface, true);
            dynamic_cast<MouseCallbackComponent&> (*interface->findWidget ("Panel")).addMouseCallbackListener (this);
        }

        /** Maybe while something is held */
        void close()
        {
            interface.reset();
            window.reset();
            held = {};
            CHECK_FALSE (isPanelHeld);
        }

        /** Closes what lies in front: a menu, a question or the field of a label. */
        static void close (juce::Component& shown)
        {
            if (auto* label = dynamic_cast<juce::Label*> (&shown))
                label->hideEditor (true);
            else
                shown.exitModalState (0);
        }

        void act()
        {
            using Modifiers = juce::ModifierKeys;

            if (auto* shown = juce::Component::getCurrentlyModalComponent())
                return close (*shown);

            switch (random.nextInt (8))
            {
                case 0:     close(); return open();
                case 1:     return window->turnWheel (*window, place, random.nextFloat() - 0.5f);
                case 2:     held = {}; break;
                case 3:     held = random.nextInt (4) == 0 ? Modifiers::rightButtonModifier : Modifiers::leftButtonModifier; break;
                default:    place = { random.nextFloat() * 900.0f, random.nextFloat() * 900.0f }; break;
            }

            window->moveMouse (*window, place, held);
        }

        /** Until the last action has shown what it opens: while that is in front, JUCE tells no widget that the mouse has left it, which stays bright. */
        static void finish()
        {
            for (int i = 0; i < 2; ++i)     // some menus are asked for by a message
            {
                auto isDone = false;
                juce::MessageManager::callAsync ([&] { isDone = true; });
                REQUIRE (test::waitUntil ([&] { return isDone; }));
            }
        }

        /** Of what it holds. It also takes back what ends with a window: open menus, popups and fields, and how far lists are scrolled. */
        void letGo()
        {
            held = {};
            window->moveMouse (*window, place);
            finish();

            while (auto* shown = juce::Component::getCurrentlyModalComponent())
            {
                close (*shown);
                finish();
            }

            window->moveMouse (*window, { -50.0f, -50.0f });
            juce::Component::unfocusAllComponents();
            tidy (*interface);
            test::pumpMessages (500);       // some of it fades
        }

        static void tidy (juce::Component& component)
        {
            if (auto* tile = dynamic_cast<FloatingTile*> (&component))
                tile->closeTilePopup();

            if (auto* viewport = dynamic_cast<juce::Viewport*> (&component))
                viewport->setViewPosition ({});

            for (auto* child : component.getChildren())
                tidy (*child);
        }

        std::vector<juce::Image> takePictures()
        {
            std::vector<juce::Image> pictures;

            for (const auto& wrapper : interface->getWrappers())
                pictures.push_back (test::takePicture (*wrapper->getComponent()));

            return pictures;
        }

        void mouseCallback (const juce::var& event) override
        {
            if (event["clicked"] || event["mouseUp"])
                isPanelHeld = event["clicked"];
        }

        bool isPanelHeld = false;
        juce::Random random { test::randomTestSeed() };
        test::HeadlessInstance instance;
        JavascriptMidiProcessor* script = nullptr;
        std::unique_ptr<ScriptContentComponent> interface;
        std::unique_ptr<test::OffscreenWindow> window;
        juce::Point<float> place;
        juce::ModifierKeys held;
    };
}

TEST_CASE ("windows: an interface that was used, held and closed at random looks the same when it opens again")
{
    if (! test::OtherProgram::hasDisplay())
        return;

    CAPTURE (test::randomTestSeed());
    UsedInterface f;
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * test::randomTestSeconds();

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        for (int i = 0; i < 60; ++i)
        {
            f.act();
            f.finish();
        }

        f.letGo();
        const auto pictures = f.takePictures();
        f.close();
        f.open();

        for (size_t i = 0; i < pictures.size(); ++i)
        {
            auto& widget = *f.interface->getWrappers()[i]->getComponent();
            juce::String difference;

            // A text of its own, a tint by chance, live signals
            if (juce::StringArray ("RLottieDevPanel", "Empty", "AudioAnalyser", "Plotter").contains (widget.getName()))
                continue;

            test::waitUntil ([&] { return (difference = test::describeDifference (pictures[i], test::takePicture (widget))).isEmpty(); }, 2000);
            CHECK_MESSAGE (difference.isEmpty(), widget.getName(), ": ", difference);
        }
    }
}
