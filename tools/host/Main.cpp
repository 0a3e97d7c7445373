#include "tools/host/CommandLine.h"
#include "tools/host/commands/Commands.h"

#include <juce_events/juce_events.h>
#include <iostream>

namespace
{
struct Command
{
    const char* name;
    const char* usage;
    void (*run) (host::Plugin&, const host::Arguments&);
};

constexpr Command commands[] = {
    { "info",      "info                              print buses, programs and parameters", host::printInfo },
    { "render",    "render OUT.wav [SONG.mid] [PRESET.state] [--program=N] [--all-channels]", host::renderToFile },
    { "loudness",  "loudness [SONG.mid]               is it as loud at every rate and block size, live and offline?", host::checkLoudness },
    { "state",     "state [OUT.state] [--seed=N] [--tolerance=DB]\n"
                   "                                    save a random state, restore it, compare how both sound", host::checkState },
    { "instances", "instances [--number=N]            create and delete instances while others play", host::checkInstances },
    { "random",    "random [--seconds=N] [--seed=N]   play at random, report clicks, hanging notes and late blocks", host::playRandomly },
    { "restarts",  "restarts [--number=N] [--seed=N]  stop while a chord sounds, go on at other rates and block sizes", host::checkRestarts },
    { "blocks",    "blocks [--seed=N] [--tolerance=DB]\n"
                   "                                    does a song sound the same in blocks of any length?", host::checkBlocks },
    { "picture",   "picture OUT.png [--seconds=N]     take a picture of the open editor", host::takePicture },
    { "edits",     "edits [--seconds=N] [--seed=N]    turn the wheel all over the editor: does the host hear of each change, and of no other?", host::checkEdits },
    { "window",    "window [--seconds=N]              open the editor and play live", host::openWindow },
    { "windows",   "windows [--seconds=N] [--seed=N]  open and close windows of several instances, as different hosts do", host::openAndCloseWindows },
};

constexpr auto options =
    "\nOptions of all commands that play:\n"
    "  --rate=44100  --block=512  --changing-blocks\n"
    "  --main-thread          render on the main thread instead of one of its own\n"
    "  --live                 render in real time\n"
    "  --set=NAME=VALUE       set a parameter (0 to 1) by its name or number\n"
    "  --set=NAME=0:0.2,3:1   automate it: seconds and values, straight lines between them\n"
    "\nOption of all commands:\n"
    "  --clean-home[=FOLDER]  run with a new HOME, empty or a copy of FOLDER, which is deleted at the end\n";

void printUsage()
{
    std::cout << "plugin_host PLUGIN.vst3 COMMAND\n\n";

    for (auto& command : commands)
        std::cout << "  " << command.usage << "\n";

    std::cout << options;
}

/** A new HOME for as long as it exists: a copy of `original`, or empty when that is no path. */
class CleanHome
{
public:
    explicit CleanHome (const juce::String& original)
    {
        const auto isReady = original.isEmpty() ? folder.createDirectory().wasOk()
                                                : juce::File::getCurrentWorkingDirectory().getChildFile (original).copyDirectoryTo (folder);

        if (! isReady)
            juce::ConsoleApplication::fail ("There is no " + original + ": the build makes it with the instrument's target NAME_home");

        setenv ("HOME", folder.getFullPathName().toRawUTF8(), 1);
        unsetenv ("XDG_DATA_HOME");
    }

    ~CleanHome()    { folder.deleteRecursively(); }

private:
    const juce::File folder = juce::File::createTempFile ("home");
};

void run (const host::Arguments& arguments)
{
    const auto* command = arguments.size() < 2 ? std::end (commands)
                                               : std::find_if (std::begin (commands), std::end (commands),
                                                               [&] (auto& c) { return arguments[1].text == c.name; });

    if (command == std::end (commands))
    {
        printUsage();
        juce::ConsoleApplication::fail ({}, 2);
    }

    host::Plugin plugin (arguments[0].resolveAsFile());
    command->run (plugin, arguments);
}
}

int main (int argc, char** argv)
{
    const auto arguments = host::readCommandLine (argc, argv);

    return juce::ConsoleApplication::invokeCatchingFailures ([&]
    {
        std::unique_ptr<CleanHome> home;

        if (arguments.containsOption ("--clean-home"))
            home = std::make_unique<CleanHome> (arguments.getValueForOption ("--clean-home"));

        const juce::ScopedJuceInitialiser_GUI juce;
        run (arguments);
        return 0;
    });
}
