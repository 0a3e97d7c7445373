#pragma once

#include "tools/host/Plugin.h"
#include "tools/host/Song.h"

namespace host
{

/** A parameter's course over the song: straight lines between its points, normalised values. */
struct Automation
{
    struct Point
    {
        double seconds;
        float value;
    };

    juce::String parameter;
    std::vector<Point> points;      /**< at least one, in order */

    float at (double seconds) const;
};

/** The automated parameters of one instance. */
class AutomatedParameters
{
public:
    AutomatedParameters (juce::AudioPluginInstance&, const std::vector<Automation>&);

    /** Before each block, as hosts do. */
    void moveTo (double seconds) const;

private:
    std::vector<std::pair<juce::AudioProcessorParameter*, Automation>> parameters;
};

/** JUCE's hosting moves controllers to the start of a block, so they begin one of their own: in other hosts, too, they act where they stand. */
int findEndOfBlock (const juce::MidiBuffer&, int start, int end);

struct RenderSettings
{
    double sampleRate = 44100.0;
    int largestBlock = 512;
    bool changingBlocks = false;        /**< each of another size, up to the largest */
    bool live = false;                  /**< in real time, as a host plays; or else as fast as it exports */
    bool onMainThread = false;          /**< or else on a thread of its own, while the main thread delivers messages */
    double longestTail = 15.0;          /**< seconds after the song's end; ends earlier once it is silent */
    std::vector<Automation> automation;
    std::function<void (double)> progress;      /**< told the rendered part of the song, 0 to 1, on the rendering thread */
};

struct Rendering
{
    juce::AudioBuffer<float> audio;     /**< the channels of all output buses, one after the other */
    double sampleRate = 0.0;
    double secondsTaken = 0.0;

    double getLength() const    { return audio.getNumSamples() / sampleRate; }

    /** The output that a listener hears: the others are for tracks of their own. */
    juce::AudioBuffer<float> getFirstOutput() const;
};

/** Plays the song, as fast as a host's export does unless it is to be live. */
Rendering render (juce::AudioPluginInstance&, const Song&, const RenderSettings&);

} // namespace host
