/*
 * Turns the command line into numbers, files, songs and render settings for the commands. What
 * isn't given falls back to a default, and what makes no sense ends the program with a message.
 */
#include "tools/host/commands/Commands.h"

namespace host
{

// An option that is there without a readable number gives 0, not valueWithout.
double getNumber (const Arguments& arguments, const char* option, double valueWithout)
{
    return arguments.containsOption (option) ? arguments.getValueForOption (option).getDoubleValue() : valueWithout;
}

juce::File findFile (const Arguments& arguments, const char* ending)
{
    for (auto& argument : arguments.arguments)
        if (! argument.isOption() && argument.text.endsWithIgnoreCase (ending))
            return argument.resolveAsFile();

    return {};
}

Song getSong (const Arguments& arguments)
{
    // Both endings are needed, as "song.midi" doesn't end with ".mid". A .mid file wins even if a
    // .midi file stands before it.
    for (const auto* ending : { ".mid", ".midi" })
        if (const auto file = findFile (arguments, ending); file != juce::File())
            return Song (file);

    return {};
}

namespace
{
/** Reads "Volume=0.5" or "Volume=0:0.2,1.5:0.9", with seconds before the colons. */
Automation parseAutomation (const juce::String& text)
{
    Automation automation;
    // Splits at the last equals sign, so a name may contain others.
    automation.parameter = text.upToLastOccurrenceOf ("=", false, false);

    // Without a colon both halves are the whole text, so the factor 0 puts the value at the start:
    // "0.5" becomes 0.5 at 0 s, and "1.5:0.9" becomes 0.9 at 1.5 s. The points stay in the order
    // they were typed, which must be that of time.
    for (auto& point : juce::StringArray::fromTokens (text.fromLastOccurrenceOf ("=", false, false), ",", {}))
        automation.points.push_back ({ point.upToFirstOccurrenceOf (":", false, false).getDoubleValue() * (point.containsChar (':') ? 1.0 : 0.0),
                                       point.fromLastOccurrenceOf (":", false, false).getFloatValue() });

    if (automation.parameter.isEmpty() || automation.points.empty())
        juce::ConsoleApplication::fail ("Expected --set=NAME=VALUE or --set=NAME=SECONDS:VALUE,SECONDS:VALUE...");

    return automation;
}
}

RenderSettings getRenderSettings (const Arguments& arguments)
{
    RenderSettings settings;
    settings.sampleRate = getNumber (arguments, "--rate", settings.sampleRate);
    settings.largestBlock = static_cast<int> (getNumber (arguments, "--block", settings.largestBlock));
    settings.changingBlocks = arguments.containsOption ("--changing-blocks");
    settings.live = arguments.containsOption ("--live");
    settings.onMainThread = arguments.containsOption ("--main-thread");

    if (settings.sampleRate < 1000.0 || settings.largestBlock < 1)
        juce::ConsoleApplication::fail ("No such sample rate or block size");

    // Each --set adds a parameter, so the option can be repeated.
    for (auto& argument : arguments.arguments)
        if (argument.isLongOption ("set"))
            settings.automation.push_back (parseAutomation (argument.getLongOptionValue()));

    return settings;
}

} // namespace host
