#include "AllModulesData.h"
#include "core/tree/ProcessorIterator.h"
#include "sampler/Sampler.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/support/Messages.h"
#include "tests/support/Mouse.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/Pictures.h"
#include "tests/support/player/RunLength.h"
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
            instance.setExternalScripts (test::expandScripts (allmodules::externalFiles));
            registerModules();
            registerSampler();
            registerScripting();
            test::registerWidgets();

            const auto preset = test::expandPreset (allmodules::preset);
            auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, preset["ID"].toString(), 64));
            root.restoreFromValueTree (preset);
            instance.prepareForPlayback (48000.0, 512);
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

        std::unique_ptr<ScriptContentComponent> makeInterface()
        {
            auto interface = std::make_unique<ScriptContentComponent> (script);
            interface->setSize (900, 900);
            return interface;
        }

        void open()
        {
            interface = makeInterface();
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

        void act()
        {
            using Modifiers = juce::ModifierKeys;

            if (auto* shown = juce::Component::getCurrentlyModalComponent())
                return shown->exitModalState (0);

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

        /** Of what it holds; and it closes what lies in front. */
        void letGo()
        {
            held = {};
            window->moveMouse (*window, place);
            finish();

            while (auto* shown = juce::Component::getCurrentlyModalComponent())
            {
                shown->exitModalState (0);
                finish();
            }

            window->moveMouse (*window, { -50.0f, -50.0f });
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

TEST_CASE ("windows: an interface that was used, held and closed at random looks like a new one")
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
        const auto fresh = f.makeInterface();

        for (size_t i = 0; i < fresh->getWrappers().size(); ++i)
        {
            auto& used = *f.interface->getWrappers()[i]->getComponent();
            auto& expected = *fresh->getWrappers()[i]->getComponent();
            juce::String difference;

            // A text of its own, a tint by chance, live signals
            if (juce::StringArray ("RLottieDevPanel", "Empty", "AudioAnalyser", "Plotter").contains (used.getName()))
                continue;

            test::waitUntil ([&] { return (difference = test::describeDifference (test::takePicture (used), test::takePicture (expected))).isEmpty(); }, 2000);
            CHECK_MESSAGE (difference.isEmpty(), used.getName(), ": ", difference);
        }
    }
}
