#include "ui/waveforms/AudioPeaks.h"

namespace orva
{

static constexpr int maxPeaks = 8192;       // more than any display has pixels

AudioPeaks::AudioPeaks (int numChannels, juce::int64 numSamples)
    : channels ((size_t) juce::jlimit (1, 2, numChannels)), samplesPerPeak (juce::jmax ((juce::int64) 1, (numSamples + maxPeaks - 1) / maxPeaks))
{
    for (auto& peaks : channels)
        peaks.reserve ((size_t) (numSamples / samplesPerPeak + 1));
}

void AudioPeaks::add (const juce::AudioBuffer<float>& block, int numSamples)
{
    for (size_t channel = 0; channel < channels.size(); ++channel)
    {
        const auto* samples = block.getReadPointer ((int) channel);

        for (juce::int64 start = 0; start < numSamples; start += samplesPerPeak)
        {
            const auto length = (int) juce::jmin (samplesPerPeak, numSamples - start);
            channels[channel].push_back (juce::FloatVectorOperations::findMinAndMax (samples + start, length));
        }
    }
}

/** Hands the audio over in whole sections of about a second. */
template <typename ReadBlock>
static bool forEachBlock (juce::int64 numSamples, juce::int64 samplesPerPeak, const AudioPeaks::ShouldStop& shouldStop, ReadBlock&& readBlock)
{
    const auto blockSize = samplesPerPeak * juce::jmax ((juce::int64) 1, 65536 / samplesPerPeak);

    for (juce::int64 start = 0; start < numSamples; start += blockSize)
    {
        if (shouldStop())
            return false;

        readBlock (start, (int) juce::jmin (blockSize, numSamples - start));
    }

    return ! shouldStop();
}

std::shared_ptr<const AudioPeaks> AudioPeaks::create (const juce::AudioBuffer<float>& audio, const ShouldStop& shouldStop)
{
    const std::shared_ptr<AudioPeaks> peaks (new AudioPeaks (audio.getNumChannels(), audio.getNumSamples()));
    const auto numChannels = juce::jmin (2, audio.getNumChannels());

    const auto isComplete = forEachBlock (audio.getNumSamples(), peaks->samplesPerPeak, shouldStop, [&] (juce::int64 start, int numSamples)
    {
        float* const data[] { const_cast<float*> (audio.getReadPointer (0)), const_cast<float*> (audio.getReadPointer (numChannels - 1)) };
        peaks->add ({ data, numChannels, (int) start, numSamples }, numSamples);
    });

    return isComplete ? peaks : nullptr;
}

std::shared_ptr<const AudioPeaks> AudioPeaks::create (juce::AudioFormatReader& reader, const ShouldStop& shouldStop)
{
    try
    {
        const std::shared_ptr<AudioPeaks> peaks (new AudioPeaks ((int) reader.numChannels, reader.lengthInSamples));
        juce::AudioBuffer<float> block ((int) peaks->channels.size(), 0);

        const auto isComplete = forEachBlock (reader.lengthInSamples, peaks->samplesPerPeak, shouldStop, [&] (juce::int64 start, int numSamples)
        {
            block.setSize (block.getNumChannels(), numSamples, false, false, true);
            reader.read (&block, 0, numSamples, start, true, true);
            peaks->add (block, numSamples);
        });

        return isComplete ? peaks : nullptr;
    }
    catch (const std::bad_alloc&)       // the file may claim any length
    {
        return nullptr;
    }
}

//==============================================================================
juce::Path AudioPeaks::createPath (size_t channel, juce::Rectangle<float> area, bool stretch) const
{
    juce::Path path;

    if (! juce::isPositiveAndBelow (channel, channels.size()) || channels[channel].empty() || area.isEmpty())
        return path;

    const auto& peaks = channels[channel];
    const auto numPeaks = peaks.size();

    juce::Range<float> all = peaks.front();

    for (const auto& peak : peaks)
        all = all.getUnionWith (peak);

    if (all.isEmpty())                  // silence
    {
        path.startNewSubPath (area.getX(), area.getCentreY());
        path.lineTo (area.getRight(), area.getCentreY());
        path.closeSubPath();
        return path;
    }

    all = all.getUnionWith (0.0f);

    const auto getY = [&] (float level)
    {
        return stretch ? juce::jmap (level, all.getStart(), all.getEnd(), area.getBottom(), area.getY())
                       : area.getCentreY() - juce::jlimit (-1.0f, 1.0f, level) * area.getHeight() * 0.5f;
    };

    // Draws a point for every two pixels.
    const auto step = juce::jmax ((size_t) 1, (size_t) juce::roundToInt (2.0f * (float) numPeaks / area.getWidth()));
    const auto pixelsPerPeak = area.getWidth() / (float) juce::jmax ((size_t) 1, numPeaks - 1);

    const auto addPoint = [&] (size_t first, bool isUpperEdge)
    {
        auto level = 0.0f;

        for (auto i = first; i < juce::jmin (first + step, numPeaks); ++i)
            level = isUpperEdge ? juce::jmax (level, peaks[i].getEnd()) : juce::jmin (level, peaks[i].getStart());

        path.lineTo (area.getX() + (float) first * pixelsPerPeak, getY (level));
    };

    path.preallocateSpace ((int) (6 * (numPeaks / step + 4)));
    path.startNewSubPath (area.getX(), getY (0.0f));

    const auto last = (numPeaks - 1) / step * step;

    for (size_t i = 0; i <= last; i += step)
        addPoint (i, true);

    path.lineTo (area.getRight(), getY (0.0f));

    for (auto i = last + step; i > 0; i -= step)
        addPoint (i - step, false);

    path.closeSubPath();
    return path;
}

} // namespace orva
