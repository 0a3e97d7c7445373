#include "scripting/graphics/GraphicsObject.h"
#include "tests/scripting/Misuse.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

namespace orva::test
{

static void draw (const std::vector<DrawActions::ActionBase::Ptr>& actions)
{
    juce::Image image (juce::Image::ARGB, 100, 50, true);
    juce::Graphics g (image);

    for (auto& action : actions)
        action->draw (g);
}

static constexpr const char* addFunctions[] { "addKnob", "addButton", "addLabel", "addComboBox", "addTable", "addSliderPack", "addImage", "addPanel",
                                              "addViewport", "addAudioWaveform", "addFloatingTile" };

struct MisusedInstance : ScriptInstance
{
    MisusedInstance()
    {
        testHome();
        juce::String script ("inline function callback (a, b) {}; Content.makeFrontInterface (600, 400);");

        for (juce::String name : addFunctions)
            script << "Content." << name << " (\"" << name << "\", 0, 0);";

        REQUIRE (compile (script) == "");
    }

    ScriptingApi::Content& content = *script.getScriptingContent();
    const juce::ReferenceCountedObjectPtr<ScriptingObjects::GraphicsObject> graphics { new ScriptingObjects::GraphicsObject (&script, nullptr) };
};

TEST_CASE ("Controls, paths and graphics survive whatever a script passes to them, and drawings end")
{
    MisusedInstance instance;
    Misuse misuse (instance, 1);
    instance.content.beginInitialisation();

    for (auto* control : instance.content.getComponents())
    {
        misuse.callAll (*control, 100);

        for (int i = 0; i < control->getProperties().size(); ++i)
            for (auto& value : misuse.values)
                control->setScriptObjectPropertyWithChangeMessage (control->getProperties().getId (i), value);

        misuse.callAll (*control, 100);
    }

    misuse.callAll (static_cast<juce::DynamicObject&> (instance.content), 20);
    instance.content.endInitialisation();
    instance.content.restoreFromValueTree (instance.content.exportAsValueTree (ScriptingApi::Content::Controls::all), ScriptingApi::Content::Controls::all);
    instance.content.runCallbacks (ScriptingApi::Content::Controls::all);
    pumpMessages (50);
    instance.content.rebuildFromValueTree();

    for (int i = 0; i < 100; ++i)
    {
        misuse.callAll (*misuse.path, 1);
        misuse.callAll (*instance.graphics, 1);
        draw (instance.graphics->getHandler().takeRecorded());
    }
}

TEST_CASE ("Controls and graphics are used by a note callback and the scripting thread at once, while they are drawn")
{
    MisusedInstance instance;
    std::atomic<int> numAtWork { 2 };

    const auto work = [&] (int seed)
    {
        Misuse misuse (instance, seed);

        for (int i = 0; i < Misuse::getNumRounds(); ++i)
        {
            misuse.callAll (*instance.content.getComponent (misuse.random.nextInt (instance.content.getNumComponents())), 1);
            misuse.callAll (*instance.graphics, 1);
            juce::Thread::sleep (1);
        }

        --numAtWork;
    };

    std::thread scripting (work, 1), audio ([&]
    {
        const KillStateHandler::ScopedAudioThread isAudioThread (instance.getKillStateHandler());
        work (2);
    });

    while (numAtWork > 0)
    {
        pumpMessages (5);
        instance.graphics->getHandler().flush();
        draw (instance.graphics->getHandler().getActions());
    }

    scripting.join();
    audio.join();
}

} // namespace orva::test
