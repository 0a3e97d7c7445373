#include "ui/widgets/analysers/Oscilloscope.h"

namespace orva
{

/** A waveform that exceeds full level is drawn smaller as a whole. */
static void addWaveform (juce::Path& path, const float* samples, int numSamples, juce::Rectangle<float> area)
{
    constexpr int pixelsPerPoint = 2;

    const auto numPoints = juce::jlimit (1, juce::jmax (1, numSamples), (int) area.getWidth() / pixelsPerPoint);
    const auto peak = juce::FloatVectorOperations::findMinAndMax (samples, numSamples).getUnionWith ({ -1.0f, 1.0f });
    const auto scale = area.getHeight() * 0.5f / juce::jmax (peak.getEnd(), -peak.getStart());

    std::vector<juce::Point<float>> lowerEdge;
    lowerEdge.reserve ((size_t) numPoints);

    for (int i = 0; i < numPoints; ++i)
    {
        const auto start = (int) ((juce::int64) i * numSamples / numPoints), end = (int) ((juce::int64) (i + 1) * numSamples / numPoints);
        const auto range = juce::FloatVectorOperations::findMinAndMax (samples + start, end - start).getUnionWith (0.0f);
        const auto x = area.getX() + area.getWidth() * (float) i / (float) juce::jmax (1, numPoints - 1);
        const juce::Point upper (x, area.getCentreY() - range.getEnd() * scale);

        lowerEdge.emplace_back (x, area.getCentreY() - range.getStart() * scale);

        if (i == 0)
            path.startNewSubPath (upper);
        else
            path.lineTo (upper);
    }

    for (auto point = lowerEdge.rbegin(); point != lowerEdge.rend(); ++point)
        path.lineTo (*point);

    path.closeSubPath();
}

bool Oscilloscope::update (const juce::AudioBuffer<float>& stereo, double)
{
    juce::Path newWaveforms;
    auto area = getLocalBounds().toFloat();
    addWaveform (newWaveforms, stereo.getReadPointer (0), stereo.getNumSamples(), area.removeFromTop (area.getHeight() * 0.5f));
    addWaveform (newWaveforms, stereo.getReadPointer (1), stereo.getNumSamples(), area);

    if (newWaveforms == waveforms)
        return false;

    waveforms.swapWithPath (newWaveforms);
    return true;
}

void Oscilloscope::draw (juce::Graphics& g)
{
    g.setColour (findColour (fillColour));
    g.fillPath (waveforms);
}

} // namespace orva
