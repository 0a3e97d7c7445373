#include "core/logging/DebugLogger.h"
#include "core/synth/ModulatorSynthChain.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/RealtimeGuard.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::String;
using Location = DebugLogger::Location;

namespace
{
/** An instance with one module and its log. */
struct Logged : DebugLogger::Listener
{
    Logged() { log.addListener (this); }
    ~Logged() override { log.removeListener (this); }

    void errorsWritten() override { ++numErrorPasses; }

    /** The log without its head, once it holds the text. */
    String waitFor (const String& text)
    {
        String content;
        const auto found = test::waitUntil ([&] { return (content = log.getLogFile().loadFileAsString()).contains (text); });
        CAPTURE (content.toStdString());
        CHECK (found);
        return content.fromFirstOccurrenceOf ("Sandboxed: ** No**  \r\n\r\n", false, false);
    }

    juce::File home = test::testHome();
    test::HeadlessInstance instance;
    ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
    DebugLogger& log = instance.getDebugLogger();
    int numErrorPasses = 0;
};

bool checkSamples (Logged& l, std::vector<float> samples)
{
    samples.resize (256);
    return l.log.checkSampleData (&l.root, Location::SynthRendering, true, samples.data(), (int) samples.size());
}
} // namespace

TEST_CASE ("each start of the log makes a new file with a head")
{
    Logged l;
    l.log.enableLogging();
    const auto first = l.log.getLogFile();
    CHECK (first == DebugLogger::getLogFolder().getChildFile ("Debuglog.txt"));
    CHECK (first.loadFileAsString().startsWith ("# Debug Log file\n\n\r\nProduct: **Orva - Instrument**  \r\n"));

    l.log.disableLogging();
    l.log.logMessage ("While it was off");
    l.log.enableLogging();
    CHECK (l.log.getLogFile().getFileName() == "Debuglog(2).txt");
    CHECK (l.waitFor ("off").startsWith ("While it was off(CI: `0`)  \r\n"));
}

TEST_CASE ("records come out grouped by kind, and the audio thread makes them without locks")
{
    Logged l;
    l.log.enableLogging();

    OrvaEventBuffer events;
    OrvaEvent note (OrvaEvent::Type::NoteOn, 61, 100);
    note.setEventId (7);
    events.addEvent (note);
    events.addEvent ({ OrvaEvent::Type::Controller, 64, 1 });
    events.addEvent ({ OrvaEvent::Type::Aftertouch, 64, 1 });

    l.log.logParameterChange ("Knob", 0.25);
    l.log.logParameterChange ("Knob", 0.5);
    l.log.logMessage ("Hello ");
    l.log.traceLockHolder();

    {
        const test::RealtimeGuard guard ("logging a block");
        l.log.startBlock (44100.0, 512);
        l.log.startBlock (44100.0, 512);
        l.log.addFailure (&l.root, Location::ScriptFXRendering, true, 1.0);
        l.log.addFailure (&l.root, Location::ScriptFXRendering, false, 0.5);
        l.log.logEvents (events);
        l.log.addLockFailure (nullptr, Location::MainRenderCallback);
    }

    auto text = l.waitFor ("Parameter Change");

    for (auto* expected : { "**NoteOn** CI: `2` ID: `7` TS: `0` V1: `C#3`, V2: `100`, Ch: `1`  \r\n",
                            "**Controller** CI: `2` ID: `0` TS: `0` V1: `64`, V2: `1`, Ch: `1`  \r\n",
                            "### Assertion\r\n", "- Location: `Root::ScriptFXRendering`  \r\n- AdditionalInfo: **0.500**  \r\n\r\n",
                            "### PriorityInversion\r\n", "- Location: `MainRenderCallback`  \r\n\r\n", "#### Stack back trace\r\n\r\n```\r\n",
                            "Hello (CI: `0`)  \r\n",
                            "### SampleRateChange\r\n", "- Old: **-1", "- New: **44100", "### BufferSizeChange\r\n", "- New: **512",
                            "**Parameter Change** ID: `Knob` value: `0.5`  CI: `0`  \r\n" })
    {
        CAPTURE (String (expected).toStdString());
        CHECK (text.contains (expected));
        text = text.fromFirstOccurrenceOf (expected, false, false);
    }

    CHECK (l.log.getNumErrors() == 2);
    CHECK (l.log.getLastErrorType().toStdString() == "PriorityInversion");
    CHECK (l.numErrorPasses == 1);
}

TEST_CASE ("runaway samples are told from loud ones")
{
    Logged l;
    CHECK (checkSamples (l, { 40.0f }));
    l.log.enableLogging();
    CHECK (checkSamples (l, { 32.0f, -32.0f }));
    CHECK_FALSE (checkSamples (l, { 0.0f, 40.0f }));
    CHECK_FALSE (checkSamples (l, { 33.0f, -50.0f }));

    const auto text = l.waitFor ("BurstLeft");
    CHECK (text.contains ("### ClickLeft\r\n"));
    CHECK (text.contains ("- AdditionalInfo: **40.000**"));
    CHECK (text.contains ("- AdditionalInfo: **-50.000**"));
}

TEST_CASE ("the log ends after 200 errors")
{
    Logged l;
    l.log.enableLogging();

    for (int i = 0; i < 250; ++i)
        l.log.addFailure (nullptr, Location::Empty, false, 1.0);

    CHECK (test::waitUntil ([&] { return l.log.getNumErrors() == 250; }));
    l.log.addFailure (nullptr, Location::SampleStart, false, 1.0);
    l.log.logMessage ("Last");
    CHECK_FALSE (l.waitFor ("Last").contains ("SampleStart"));
}

TEST_CASE ("slow code is reported, and what lies around it is not")
{
    Logged l;
    l.root.prepareToPlay (48000.0, 480); // 10 ms

    auto measure = [&] (Location location, int milliseconds)
    {
        const DebugLogger::ScopedPerformanceWarning scope (location, &l.root);
        juce::Thread::sleep (milliseconds);
    };

    measure (Location::SynthRendering, 5);
    l.log.enableLogging();

    {
        const DebugLogger::ScopedPerformanceWarning outer (Location::SynthChainRendering, &l.root);
        measure (Location::SynthRendering, 8);
    }

    const auto text = l.waitFor ("### PerformanceWarning");
    CHECK (text.contains ("- Location: `Root::SynthRendering`  \r\n- Voice Amount: **0**  \r\n- Limit: `15.0%` Avg: `"));
    CHECK (l.log.getNumErrors() == 1);

    // The lowest level allows three times as much; the place is free again once it has been measured.
    l.log.setWarningLevel (0);
    measure (Location::SynthRendering, 1);
    measure (Location::MasterEffectRendering, 2);
    measure (Location::MasterEffectRendering, 12);
    CHECK (test::waitUntil ([&] { return l.log.getNumErrors() == 2; }));
}
