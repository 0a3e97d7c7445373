#include "tests/scripting/engine/ScriptFixture.h"
#include "tests/support/RealtimeGuard.h"
#include "tests/support/player/RunLength.h"

#include <atomic>
#include <thread>

using namespace orva;
using namespace orva::test;

TEST_SUITE ("Scripts on several threads")
{
    /** The audio thread runs a note callback, the message thread a drawing function, and the scripting, loading and server
        threads share the script lock. All of them use the same variables, arrays and functions. */
    TEST_CASE ("Five kinds of thread run one engine at once")
    {
        ScriptFixture script;
        REQUIRE (script.run (R"(
            reg state = 0; reg text = "a"; const var fixed = [1, 2, 3]; const var list = [1, 2, 3]; const var object = {value: 0, name: "x"}; var plain = 0; global shared = 0;
            inline function mix (a, b) { local sum = a + b; local twice = sum * 2; for (x in fixed) sum += x; return sum + twice - sum; }
            function onNote (number, velocity)
            {
                local a = mix (number, velocity);
                state = a; object.value += 1; list[number % 3] = a; plain = text; shared = a;
                if (a != 2 * (number + velocity)) Test.note ("wrong");
            }
            var draw = function (g) { var x = mix (g, 1); text = "drawn " + x; object.name = text; list.push (x); if (list.length > 50) list.clear(); if (x != 2 * (g + 1)) Test.note ("wrong"); return x; };
            inline function control (component, value) { object["key" + value % 5] = text; text = object.name; plain = [value]; list.remove (value); return mix (component, value); }
            function load() { for (i = 0; i < 10; i++) { shared = list.clone(); object.list = shared; } list.sort(); return list.length; }
            var controlFunction = control;
        )").toStdString() == "");

        const auto draw = script.get ("draw"), control = script.get ("controlFunction"), load = script.get ("load");
        std::atomic<bool> stop { false };
        std::mutex scriptLock, errorLock;
        juce::StringArray errors;
        std::vector<std::thread> threads;

        const auto start = [&] (script::Lane lane, auto&& runOnce)
        {
            threads.emplace_back ([&, lane, runOnce]
            {
                TestEnvironment::lane = lane;

                for (int i = 0; ! stop; ++i)
                {
                    auto result = juce::Result::ok();

                    if (lane == script::Lane::background)
                    {
                        const std::lock_guard lock (scriptLock);
                        runOnce (i, result);
                    }
                    else
                    {
                        runOnce (i, result);
                    }

                    if (result.failed())
                    {
                        const std::lock_guard lock (errorLock);
                        errors.addIfNotAlreadyThere (result.getErrorMessage());
                    }
                }
            });
        };

        start (script::Lane::audio, [&] (int i, juce::Result& result)
        {
            const juce::var arguments[] = { i % 128, 100 };
            script.engine.runCallbackByIndex (1, arguments, &result);
        });

        start (script::Lane::message, [&] (int i, juce::Result& result)
        {
            const juce::var graphics (i);
            script.engine.callExternalFunction (draw, { {}, &graphics, 1 }, &result);
        });

        start (script::Lane::background, [&] (int i, juce::Result& result)
        {
            const juce::var arguments[] = { 1, i };
            script.engine.runInlineFunction (control, arguments, 2, &result);
        });

        start (script::Lane::background, [&] (int, juce::Result& result)    { script.engine.callExternalFunction (load, { {}, nullptr, 0 }, &result); });
        start (script::Lane::background, [&] (int, juce::Result&)           { script.engine.rebuildDebugInformation(); script.engine.evaluateForDebugger ("object.value + 1"); });

        std::this_thread::sleep_for (std::chrono::milliseconds (isLongRun() ? 20000 : 500));
        stop = true;

        for (auto& thread : threads)
            thread.join();

        CHECK (errors.joinIntoString ("\n").toStdString() == "");
        CHECK (script.api->notes.isEmpty());
    }

    TEST_CASE ("A note callback allocates nothing")
    {
        ScriptFixture script;
        REQUIRE (script.run (R"(
            const var held = []; held.reserve (128); reg last = 0; reg gain = 0.5; const var names = {on: 1, off: 0}; global total = 0;
            inline function half (number) { local rest = number; if (number > 4) rest = half (number / 2) + 1; return rest; }
            inline function transpose (number, steps) { local result = number + steps; if (result > 127) result = 127; return result; }
            function onNote (number, velocity)
            {
                local i = 0;
                local louder = transpose (number, 12) * gain + half (number);
                for (i = 0; i < 20; i++) last = Test.add (last, i) % 100;
                held.push (number); held[0] = louder; total = held.length; names.on = number;
                if (last > 50 && velocity !== 3) { last = Math.range (last, 0, 127); held.clear(); }
                switch (number) { case 60: gain = 0.25; break; case 61: gain = 0.75; break; }
                return last;
            }
        )").toStdString() == "");

        const juce::var arguments[] = { 60, 100 };
        TestEnvironment::lane = script::Lane::audio;
        script.engine.runCallbackByIndex (1, arguments);

        {
            RealtimeGuard guard ("a note callback");

            for (int i = 0; i < 100; ++i)
                script.engine.runCallbackByIndex (1, arguments);
        }

        TestEnvironment::lane = script::Lane::background;
    }
}
