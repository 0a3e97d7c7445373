/*
 * Renders one song under different sample rates, block sizes and threads, and fails when the
 * loudness strays from that of the first case. All cases share one instance, which is therefore
 * prepared and released again for each of them.
 */
#include "tools/host/Loudness.h"
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
struct Case
{
    const char* name;
    double sampleRate;
    int largestBlock;
    bool changingBlocks = false, live = false, onMainThread = false;
};

constexpr Case cases[]
{
    { "44.1 kHz", 44100.0, 512 },
    { "48 kHz", 48000.0, 512 },
    { "96 kHz", 96000.0, 512 },
    { "192 kHz", 192000.0, 512 },
    { "blocks of 1", 44100.0, 1 },
    { "blocks of 100", 44100.0, 100 },
    { "blocks of 8192", 44100.0, 8192 },
    { "changing blocks", 44100.0, 2048, true },
    { "main thread", 44100.0, 512, false, false, true },
    { "live, changing blocks", 48000.0, 2048, true, true }
};
}

void checkLoudness (Plugin& plugin, const Arguments& arguments)
{
    constexpr double tolerance = 1.0;

    const auto song = getSong (arguments);
    const auto instance = plugin.create();
    double first = 0.0;

    for (auto& c : cases)
    {
        // Automation and the other options hold for each case; only the five settings below are
        // replaced.
        auto settings = getRenderSettings (arguments);
        settings.sampleRate = c.sampleRate;
        settings.largestBlock = c.largestBlock;
        settings.changingBlocks = c.changingBlocks;
        settings.live = c.live;
        settings.onMainThread = c.onMainThread;

        const auto loudness = measureLoudness (render (*instance, song, settings).getFirstOutput(), c.sampleRate);
        std::cout << juce::String (loudness, 2) << " LUFS  " << c.name << std::endl;

        // The first case sets the measure for the others, so its place in the table matters.
        if (&c == cases)
            first = loudness;

        // The negated comparison also fails when the loudness is not a number. The limit of -60
        // catches a silent first case, which would otherwise agree with itself.
        if (! (std::abs (loudness - first) < tolerance) || loudness < -60.0)
            juce::ConsoleApplication::fail ("Not as loud as at first");
    }
}

} // namespace host
