#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
/** The loudest sample, or infinity when one is no number. */
float playFor (juce::AudioPluginInstance& plugin, double seconds, double sampleRate, int blockSize, juce::MidiBuffer midi)
{
    juce::AudioBuffer<float> audio (plugin.getTotalNumOutputChannels(), blockSize);
    float peak = 0.0f;

    for (auto left = static_cast<int> (seconds * sampleRate); left > 0; left -= blockSize, midi.clear())
    {
        audio.clear();
        plugin.processBlock (audio, midi);

        for (int c = 0; c < audio.getNumChannels(); ++c)
            for (int i = 0; i < blockSize; ++i)
                peak = std::isfinite (audio.getSample (c, i)) ? juce::jmax (peak, std::abs (audio.getSample (c, i))) : std::numeric_limits<float>::infinity();
    }

    return peak;
}

juce::MidiBuffer makeChord (bool isOn)
{
    juce::MidiBuffer midi;

    for (auto note : { 40, 59, 64, 67, 71 })
        midi.addEvent (isOn ? juce::MidiMessage::noteOn (1, note, 0.8f) : juce::MidiMessage::noteOff (1, note), 0);

    return midi;
}
}

void checkRestarts (Plugin& plugin, const Arguments& arguments)
{
    juce::Random random (static_cast<juce::int64> (getNumber (arguments, "--seed", 1)));
    const auto instance = plugin.create();
    const auto number = static_cast<int> (getNumber (arguments, "--number", 30));
    juce::MemoryBlock state;

    for (int i = 0; i < number; ++i)
    {
        constexpr double rates[] { 22050.0, 44100.0, 48000.0, 88200.0, 96000.0, 192000.0 };
        constexpr int blocks[] { 1, 16, 37, 64, 441, 1024, 4096 };
        const auto rate = rates[random.nextInt (static_cast<int> (std::size (rates)))];
        const auto block = blocks[random.nextInt (static_cast<int> (std::size (blocks)))];
        const auto place = " at " + juce::String (rate) + " Hz in blocks of " + juce::String (block);

        instance->prepareToPlay (rate, block);

        if (const auto left = playFor (*instance, 0.1, rate, block, {}); left > 0.001f)
            juce::ConsoleApplication::fail ("Notes from before a restart sound on" + place + ": " + juce::String (left));

        const auto peak = playFor (*instance, 0.3, rate, block, makeChord (true));

        if (peak < 0.01f || peak > 1.0f)
            juce::ConsoleApplication::fail ("A chord has a peak of " + juce::String (peak) + " after a restart" + place);

        // Some hosts ask for more at once than they have announced.
        if (const auto longer = playFor (*instance, 0.1, rate, 3 * block + 5, makeChord (true)); longer < 0.01f || longer > 1.0f)
            juce::ConsoleApplication::fail ("Blocks that are too long have a peak of " + juce::String (longer) + place);

        if (random.nextBool())
            instance->getStateInformation (state);
        else if (! state.isEmpty())
            instance->setStateInformation (state.getData(), static_cast<int> (state.getSize()));

        playFor (*instance, 0.1, rate, block, {});
        instance->releaseResources();     // with all keys down
    }

    std::cout << "Restarted " << number << " times while a chord sounded\n";
}

} // namespace host
