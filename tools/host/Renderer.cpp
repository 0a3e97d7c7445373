/*
 * Plays a song through a plug-in block by block and keeps what comes out. render() prepares the
 * plug-in with begin(), lets run() loop on the calling thread or on another, and releases it with
 * end(). Each block gets the automation values of its start and its MIDI events, and ends early
 * where a controller stands. Transport, automation and the end of the rendering all follow one
 * count of samples, position, which moves on once a block has been processed.
 */
#include "tools/host/Renderer.h"

#include <juce_events/juce_events.h>
#include <atomic>
#include <thread>

namespace host
{

float Automation::at (double seconds) const
{
    // The first point later than the time, so a point exactly there has already passed. Two points
    // at the same second therefore make a step, and the division below is never by zero. There has
    // to be a point, or front() is undefined.
    const auto next = std::find_if (points.begin(), points.end(), [=] (const Point& point) { return point.seconds > seconds; });

    if (next == points.begin())
        return points.front().value;

    const auto last = *std::prev (next);

    if (next == points.end())
        return last.value;

    // From 0.2 at 0 s to 0.9 at 1.5 s, the value at 0.75 s is 0.2 + 0.7 * 0.5 = 0.55.
    return last.value + (next->value - last.value) * static_cast<float> ((seconds - last.seconds) / (next->seconds - last.seconds));
}

// Keeps pointers to the plug-in's parameters, so it must not outlive the instance; the automation
// is copied.
AutomatedParameters::AutomatedParameters (juce::AudioPluginInstance& plugin, const std::vector<Automation>& automation)
{
    for (const auto& a : automation)
        parameters.push_back ({ &findParameter (plugin, a.parameter), a });
}

void AutomatedParameters::moveTo (double seconds) const
{
    for (const auto& [parameter, automation] : parameters)
        parameter->setValue (automation.at (seconds));
}

// The search begins after start, so a controller at start itself doesn't cut, and a block that
// isn't empty keeps at least one sample. With a controller at 100, the block from 0 to 512 ends at
// 100 and the next one begins with it.
int findEndOfBlock (const juce::MidiBuffer& midi, int start, int end)
{
    for (auto message = midi.findNextSamplePosition (start + 1); message != midi.cend() && (*message).samplePosition < end; ++message)
        if (! (*message).getMessage().isNoteOnOrOff())
            return (*message).samplePosition;

    return end;
}

juce::AudioBuffer<float> Rendering::getFirstOutput() const
{
    juce::AudioBuffer<float> output (2, audio.getNumSamples());

    // A single channel goes to both sides.
    for (int channel = 0; channel < 2; ++channel)
        output.copyFrom (channel, 0, audio, juce::jmin (channel, audio.getNumChannels() - 1), 0, audio.getNumSamples());

    return output;
}

namespace
{
constexpr float silence = 0.00003f;         // -90 dB
constexpr double silentTail = 0.5;          // seconds of it end the rendering

class RenderJob : private juce::AudioPlayHead
{
public:
    RenderJob (juce::AudioPluginInstance& p, const Song& s, const RenderSettings& r)
        : plugin (p), song (s), settings (r), numChannels (p.getTotalNumOutputChannels()), random (1), automated (p, r.automation)
    {
    }

    Rendering run()
    {
        const auto start = juce::Time::getMillisecondCounterHiRes();

        while (! isFinished())
        {
            renderBlock();

            // Waits until the clock has caught up with the audio: when 100 ms were rendered in 30
            // ms, it sleeps for 70. When late, it goes on at once.
            if (settings.live)
                juce::Thread::sleep (juce::jmax (0, static_cast<int> (1000.0 * now() - (juce::Time::getMillisecondCounterHiRes() - start))));
        }

        Rendering result;
        result.sampleRate = settings.sampleRate;
        result.secondsTaken = 0.001 * (juce::Time::getMillisecondCounterHiRes() - start);
        result.audio.setSize (numChannels, position);

        for (int channel = 0; channel < numChannels; ++channel)
            result.audio.copyFrom (channel, 0, recorded[static_cast<size_t> (channel)].data(), position);

        return result;
    }

    void begin()
    {
        // The plug-in holds this pointer until end() takes it back, which must happen before the
        // job is gone.
        plugin.setPlayHead (this);
        plugin.setNonRealtime (! settings.live);
        plugin.prepareToPlay (settings.sampleRate, settings.largestBlock);
        recorded.resize (static_cast<size_t> (numChannels));
    }

    void end()
    {
        plugin.releaseResources();
        plugin.setPlayHead (nullptr);
    }

private:
    double now() const      { return position / settings.sampleRate; }

    bool isFinished() const
    {
        const auto tail = now() - song.getLength();
        // When a song of 8 s is last heard at 9 s, the rendering ends with the first block that
        // passes 9.5 s. A sound that doesn't fade is cut after longestTail.
        return tail > settings.longestTail || (tail > silentTail && (position - lastLoudSample) / settings.sampleRate > silentTail);
    }

    void renderBlock()
    {
        // The rest of a cut block comes first: 512 cut at 100 becomes 100 and 412, and only then
        // is a new size chosen.
        auto numSamples = samplesLeft > 0 ? samplesLeft : settings.changingBlocks ? 1 + random.nextInt (settings.largestBlock) : settings.largestBlock;

        automated.moveTo (now());

        juce::MidiBuffer midi;
        song.addEvents (midi, position, numSamples, settings.sampleRate);

        const auto end = findEndOfBlock (midi, 0, numSamples);
        samplesLeft = numSamples - end;
        // Events from the cut onwards are removed here, because the next call adds them again.
        midi.clear (end, samplesLeft);
        numSamples = end;

        block.setSize (juce::jmax (numChannels, plugin.getTotalNumInputChannels()), numSamples, false, true, true);
        // The buffer still holds the last block's output, which the plug-in would otherwise
        // receive as input.
        block.clear();
        plugin.processBlock (block, midi);

        for (int channel = 0; channel < numChannels; ++channel)
        {
            const auto* samples = block.getReadPointer (channel);
            auto& whole = recorded[static_cast<size_t> (channel)];
            whole.insert (whole.end(), samples, samples + numSamples);

            // Counts the whole block as loud, so the silence is measured from the end of that
            // block.
            if (block.getMagnitude (channel, 0, numSamples) > silence)
                lastLoudSample = position + numSamples;
        }

        position += numSamples;

        if (settings.progress)
            settings.progress (juce::jmin (1.0, now() / song.getLength()));
    }

    juce::Optional<PositionInfo> getPosition() const override
    {
        return song.getPosition (now(), settings.sampleRate);
    }

    juce::AudioPluginInstance& plugin;
    const Song& song;
    const RenderSettings& settings;
    const int numChannels;

    juce::Random random;
    const AutomatedParameters automated;
    juce::AudioBuffer<float> block;
    std::vector<std::vector<float>> recorded;
    int position = 0, lastLoudSample = 0;
    int samplesLeft = 0;        // of a block that was cut
};
}

Rendering render (juce::AudioPluginInstance& plugin, const Song& song, const RenderSettings& settings)
{
    RenderJob job (plugin, song, settings);
    Rendering result;
    job.begin();

    if (settings.onMainThread)
    {
        result = job.run();
    }
    else
    {
        std::atomic<bool> finished { false };
        std::thread thread ([&]
        {
            result = job.run();
            finished = true;
        });

        // Messages are delivered on the main thread, so a plug-in that waits for one while it
        // plays would hang without this loop.
        while (! finished)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (10);

        thread.join();
    }

    job.end();
    return result;
}

} // namespace host
