/*
 * Checks that a plug-in reports changes to its host when the user makes them, and keeps quiet when
 * the host does. EditListener counts the reports, and the checks take that number after opening
 * the window, setting parameters and restoring a state. Then the mouse wheel is turned at random
 * places of the editor. A comparison of the saved state before and after tells whether a report is
 * due.
 */
#include "tests/support/player/RunLength.h"
#include "tools/host/LivePlayer.h"
#include "tools/host/PluginWindow.h"
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
/** Counts what a host takes for a reason to save its project. */
class EditListener : private juce::AudioProcessorListener
{
public:
    // The listener must go before the plug-in, as its destructor still calls it.
    explicit EditListener (juce::AudioProcessor& p) : plugin (p)    { plugin.addListener (this); }
    ~EditListener() override                                        { plugin.removeListener (this); }

    // Reads and resets in one step, so a change reported by another thread in between isn't lost.
    int takeNumber() noexcept                                       { return number.exchange (0); }

private:
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override             { ++number; }
    // Adds 1 for a changed state and 0 for other news, which is no reason to save.
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details) override    { number += details.nonParameterStateChanged; }

    juce::AudioProcessor& plugin;
    std::atomic<int> number { 0 };
};

// Delivers messages while it waits, so that reports sent through them can arrive.
void wait (int milliseconds)        { juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds); }

juce::MemoryBlock save (juce::AudioProcessor& plugin)
{
    juce::MemoryBlock state;
    plugin.getStateInformation (state);
    return state;
}
}

void checkEdits (Plugin& plugin, const Arguments& arguments)
{
    const auto instance = plugin.create();
    juce::Random random (static_cast<juce::int64> (getNumber (arguments, "--seed", static_cast<double> (orva::test::randomTestSeed()))));
    LivePlayer player (*instance);
    EditListener edits (*instance);
    PluginWindow window (*instance, player.keyboard, player.describe());

    // Also counts what came in since the number was last taken, not just during the wait.
    const auto checkQuiet = [&] (const char* reason)
    {
        wait (1500);

        if (const auto number = edits.takeNumber(); number > 0)
            juce::ConsoleApplication::fail ("The host hears of " + juce::String (number) + " changes " + reason);
    };

    checkQuiet ("when the window opens");

    // setValue() is how a host moves a parameter; if the plug-in reported it back, playing
    // automation would mark the project as changed.
    for (int i = 0; i < 20; ++i, wait (20))
        instance->getParameters()[random.nextInt (instance->getParameters().size())]->setValue (random.nextFloat());

    checkQuiet ("through its own automation");
    const auto project = save (*instance);
    instance->setStateInformation (project.getData(), static_cast<int> (project.getSize()));
    wait (100);
    edits.takeNumber();         // JUCE's hosting code looks at all parameters by itself
    checkQuiet ("when a project has been opened");

    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * getNumber (arguments, "--seconds", 2.0 * orva::test::randomTestSeconds());
    int numChanges = 0, numOthers = 0;

    // Goes on after the time is up until the wheel has changed something, but gives up once 200
    // places did nothing.
    while (juce::Time::getMillisecondCounterHiRes() < end || (numChanges == 0 && numOthers < 200))
    {
        const auto area = window.getEditorBounds();
        const juce::Point place (random.nextInt (area.getWidth()), random.nextInt (area.getHeight()));
        const auto before = save (*instance);
        // Drops older reports, so that those found below belong to this turn of the wheel.
        edits.takeNumber();
        // Under X11 the wheel's two directions arrive as buttons 4 and 5.
        window.clickEditor (place, random.nextBool() ? 4 : 5);
        wait (100);

        if (save (*instance) == before)
        {
            ++numOthers;
            continue;
        }

        ++numChanges;

        // The report may come late. It is looked for 20 times, 100 ms apart, and the last attempt
        // fails about 2 s after the click.
        for (int i = 0; i < 20 && edits.takeNumber() == 0; ++i, wait (100))
            if (i == 19)
                juce::ConsoleApplication::fail ("The host didn't hear what the wheel has changed at " + place.toString());
    }

    std::cout << "The host heard of " << numChanges << " changes; the wheel did nothing at " << numOthers << " places\n";

    // Without a single change, no report was ever tested.
    if (numChanges == 0)
        juce::ConsoleApplication::fail ("The wheel changes nothing");
}

} // namespace host
