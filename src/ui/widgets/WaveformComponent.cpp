/*
 * Keeps a converted copy of a module's waveform and draws it as a closed shape around the middle
 * line. New values, a resize or a change of bypass all lead to rebuildPath, and paint only draws
 * the path it left behind. The module is held weakly and asked for its broadcaster at each use;
 * without one the shape stays empty.
 */
#include "ui/widgets/WaveformComponent.h"

#include "ui/widgets/OutlinedPath.h"

namespace orva
{

WaveformComponent::WaveformComponent (Processor* p, int displayIndex) : module (p), index (juce::jmax (0, displayIndex))
{
    setColour (bgColour, juce::Colour());
    setColour (fillColour, juce::Colour (0x7fffffff));
    setColour (lineColour, juce::Colours::white);

    if (p != nullptr)
    {
        isBypassed = p->isBypassed();
        p->addChangeListener (this);
    }

    if (auto* broadcaster = getBroadcaster())
    {
        broadcaster->addWaveformDisplay (this);
        waveformChanged (broadcaster->getWaveformTableValues (index));
    }
}

WaveformComponent::~WaveformComponent()
{
    if (auto* broadcaster = getBroadcaster())
        broadcaster->removeWaveformDisplay (this);
}

void WaveformComponent::setUseFlatDesign (bool shouldBeFlat)
{
    isFlat = shouldBeFlat;
    repaint();
}

void WaveformComponent::waveformChanged (const WaveformBroadcaster::WaveformValues& table)
{
    // A null table counts as empty, whatever its number of values.
    values.assign (table.values, table.values + (table.values != nullptr ? table.numValues : 0));

    for (auto& value : values)
        value = getBroadcaster()->valueConverter (value) * table.normaliseFactor;

    rebuildPath();
}

void WaveformComponent::changeListenerCallback (SafeChangeBroadcaster*)
{
    // Only a flip of the bypass state matters here; other messages leave the path as it is.
    if (module == nullptr || module->isBypassed() == isBypassed)
        return;

    isBypassed = ! isBypassed;
    rebuildPath();
}

void WaveformComponent::rebuildPath()
{
    path.clear();
    // Stands before the early return, so that a cleared path is shown as well.
    repaint();

    const auto* broadcaster = getBroadcaster();

    if (isBypassed || broadcaster == nullptr || values.empty() || getWidth() == 0)
        return;

    const auto middle = (float) getHeight() * 0.5f, step = (float) values.size() / (float) getWidth();
    path.startNewSubPath (0.0f, middle);

    for (int x = 0; x < getWidth(); ++x)
    {
        const auto position = step * (float) x;
        const auto i = juce::jmin ((size_t) position, values.size() - 1);
        // The period wraps round: with 4 values on 8 pixels, x = 7 is position 3.5, halfway from
        // the last value to the first.
        const auto next = values[(i + 1) % values.size()];
        const auto value = broadcaster->interpolate ? values[i] + (position - (float) i) * (next - values[i]) : values[i];

        // A value of 1 stays one pixel below the top edge: at a height of 100 it lands on 50 - 49
        // = 1.
        path.lineTo ((float) x, middle - value * ((float) getHeight() - 2.0f) * 0.5f);
    }

    path.lineTo ((float) getWidth(), middle);
    path.closeSubPath();
}

void WaveformComponent::paint (juce::Graphics& g)
{
    if (! isFlat)
        return drawOutlinedPath (g, path, getWidth(), getHeight(), true);

    g.fillAll (findColour (bgColour));
    g.setColour (findColour (fillColour));
    g.fillPath (path);
    g.setColour (findColour (lineColour));
    g.strokePath (path, juce::PathStrokeType (2.0f));
}

} // namespace orva
