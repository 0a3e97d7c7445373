#include "core/factory/FactoryType.h"
#include "scripting/api/Console.h"
#include "scripting/api/Engine.h"
#include "scripting/api/FileSystem.h"
#include "scripting/api/Message.h"
#include "scripting/api/Server.h"
#include "scripting/api/Synth.h"
#include "tests/scripting/Misuse.h"
#include "tests/support/AddModule.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

namespace orva::test
{

/** Every object that the API hands out, on modules that exist and on none. */
static constexpr auto createObjects = R"(
inline function callback (a, b) { return a; }
Synth.addEffect ("SimpleReverb", "Effect", 0);
Synth.addEffect ("SlotFX", "Slot", 0);
Synth.addEffect ("SlotFX", "OtherSlot", 0);
Synth.addModulator (1, "LFO", "Modulator");
const var sine = Synth.getChildSynth ("Sine");
sine.addModulator (1, "Velocity", "Velocity");
var objects = [sine, Synth.getChildSynth ("Root"), Synth.getChildSynth ("None"), Synth.getEffect ("Effect"), Synth.getEffect ("None"),
               Synth.getModulator ("Modulator"), Synth.getModulator ("Velocity"), Synth.getModulator ("None"),
               Synth.getMidiProcessor ("Recorder"), Synth.getMidiProcessor ("None"),
               Engine.createMidiList(), Engine.createMessageHolder(), Engine.createSliderPackData(), Engine.getFilterModeList(),
               Engine.createAndRegisterTableData (0), Engine.createAndRegisterAudioFile (0),
               Synth.getSlotFX ("Slot"), Synth.getSlotFX ("OtherSlot"), Synth.getSlotFX ("None"), Synth.getRoutingMatrix ("Sine"), Synth.getRoutingMatrix ("None"),
               Synth.getTableProcessor ("Velocity"), Synth.getTableProcessor ("None"), Synth.getAudioSampleProcessor ("Looper"), Synth.getAudioSampleProcessor ("None"),
               FileSystem.getFolder (FileSystem.AppData).getChildFile ("misused"), Libraries.load ("core")];

for (name in Libraries.load ("core").getModuleList())
    objects.push (Libraries.load ("core").createModule (name));
)";

struct ApiInstance : ScriptInstance
{
    ApiInstance()
    {
        testHome();
        addModule (root, "SineSynth", "Sine");
        addModule (root, "AudioLooper", "Looper");
        REQUIRE (compile (createObjects) == "");

        const auto created = get ("objects");

        for (const auto& object : *created.getArray())
            objects.add (dynamic_cast<ApiClass*> (object.getObject()));

        objects.add (new ScriptingApi::Engine (&script));
        objects.add (new ScriptingApi::Synth (&script, &root));
        objects.add (new ScriptingApi::Console (&script));
        objects.add (new ScriptingApi::FileSystem (&script));
        objects.add (new ScriptingApi::Server (&script));
    }

    juce::ReferenceCountedArray<ApiClass> objects;
};

TEST_CASE ("The script API survives whatever a script passes to it, before and while notes play")
{
    ApiInstance instance;
    Misuse misuse (instance, 1);

    for (auto* object : instance.objects)
        misuse.values.add (object);

    for (auto* object : instance.objects)
        misuse.callAll (*object, 30);

    std::atomic<int> numAtWork { 2 };

    const auto work = [&] (int seed, auto&& runScript)
    {
        Misuse own (instance, seed);
        ScriptingApi::Message message (&instance.script);

        for (int i = 0; i < Misuse::getNumRounds(); ++i)
        {
            runScript ([&]
            {
                OrvaEvent event (static_cast<OrvaEvent::Type> (i % 14), 60, 100);
                message.setOrvaEvent (&event);
                own.callAll (message, 1);
                message.clearEvent();

                own.callAll (*instance.objects[own.random.nextInt (instance.objects.size())], 1);
            });
        }

        --numAtWork;
    };

    std::thread scripting ([&]
    {
        work (2, [&] (auto&& callFunctions)
        {
            {
                const LockHelpers::SafeLock lock (&instance, LockHelpers::Type::ScriptLock);
                callFunctions();
            }

            juce::Thread::sleep (1);
        });
    });

    std::thread audio ([&]
    {
        work (3, [&] (auto&& callFunctions)
        {
            const KillStateHandler::ScopedAudioThread isAudioThread (instance.getKillStateHandler());
            callFunctions();
            instance.play ({ juce::MidiMessage::noteOn (1, 60, 1.0f), juce::MidiMessage::noteOff (1, 60) });
        });
    });

    while (numAtWork > 0)
        pumpMessages (5);

    scripting.join();
    audio.join();
}

} // namespace orva::test
