#include "ui/widgets/FilterGraph.h"

#include <complex>
#include "base/text/EmbeddedFonts.h"
#include "ui/widgets/OutlinedPath.h"

namespace orva
{

static constexpr float lowFrequency = 20.0f, highFrequency = 20000.0f, gridGain = 18.0f, margin = 2.5f;
static constexpr int numGridLines = 7;

float FilterGraph::Filter::getMagnitude (double frequency) const
{
    const auto z = std::polar (1.0, -juce::MathConstants<double>::twoPi * frequency / sampleRate);
    const auto* c = coefficients.coefficients;
    return (float) std::abs (((double) c[0] + z * ((double) c[1] + z * (double) c[2])) / (1.0 + z * ((double) c[3] + z * (double) c[4])));
}

bool FilterGraph::Filter::operator== (const Filter& other) const
{
    return sampleRate == other.sampleRate && isActive == other.isActive
        && std::equal (std::begin (coefficients.coefficients), std::end (coefficients.coefficients), other.coefficients.coefficients);
}

static float getDecibels (const std::vector<FilterGraph::Filter>& filters, float frequency, bool includeInactive)
{
    auto magnitude = 1.0f;

    for (const auto& filter : filters)
        if (filter.isActive || includeInactive)
            magnitude *= filter.getMagnitude (frequency);

    return juce::Decibels::gainToDecibels (magnitude, -100.0f);
}

//==============================================================================
FilterGraph::FilterGraph()
{
    setComponentID ("FilterGraph");
    setColour (backgroundColourId, juce::Colour (0xff333333));
    setColour (lineColourId, juce::Colours::white);
    setColour (fillColourId, juce::Colour (0x7fffffff));
    setOpaque (true);
    setSize (500, 300);
}

void FilterGraph::setFilters (std::vector<Filter> newFilters)
{
    if (newFilters != filters)
    {
        filters = std::move (newFilters);
        updateResponse();
    }
}

void FilterGraph::setGridVisible (bool shouldBeVisible)
{
    isGridVisible = shouldBeVisible;
    repaint();
}

void FilterGraph::setFlatColours (bool shouldBeFlat)
{
    isFlat = shouldBeFlat;
    repaint();
}

float FilterGraph::getXForFrequency (float hertz) const
{
    return margin + ((float) getWidth() - 2.0f * margin) * std::log (hertz / lowFrequency) / std::log (highFrequency / lowFrequency);
}

float FilterGraph::getFrequencyForX (float x) const
{
    const auto width = juce::jmax (1.0f, (float) getWidth() - 2.0f * margin);
    return lowFrequency * std::pow (highFrequency / lowFrequency, (x - margin) / width);
}

float FilterGraph::getLineY (int line) const
{
    return (float) line * ((float) getHeight() - 2.0f * margin) / (numGridLines + 1) + margin;
}

/** The outermost lines stand for the grid's gain. */
float FilterGraph::getPixelsPerDecibel() const
{
    return ((float) getHeight() * 0.5f - getLineY (1)) / gridGain;
}

void FilterGraph::mouseMove (const juce::MouseEvent& e)
{
    if (filters.empty())
        return;

    const auto frequency = getFrequencyForX (e.position.x);
    setTooltip (juce::String (frequency, 1) + "Hz, " + juce::String (getDecibels (filters, frequency, true), 1) + "dB");
}

//==============================================================================
void FilterGraph::updateResponse()
{
    const auto centre = (float) getHeight() * 0.5f;

    response.clear();
    response.startNewSubPath (-3.0f, centre);

    if (std::any_of (filters.begin(), filters.end(), [] (const Filter& f) { return f.isActive; }))
    {
        const auto pixelsPerDecibel = getPixelsPerDecibel();

        // Beyond the edges, so that the ends don't show.
        for (int x = -2; x < getWidth() + 3; ++x)
            response.lineTo ((float) x, centre - pixelsPerDecibel * getDecibels (filters, getFrequencyForX ((float) x), false));
    }

    response.lineTo ((float) getWidth() + 3.0f, centre);
    repaint();
}

void FilterGraph::paint (juce::Graphics& g)
{
    if (isFlat)
    {
        g.fillAll (findColour (backgroundColourId));
    }
    else
    {
        g.setGradientFill ({ juce::Colour (0xff444444), 0.0f, 0.0f, juce::Colour (0xff222222), 0.0f, (float) getHeight(), false });
        g.fillAll();
        g.setColour (juce::Colour (0x66d3d3d3));
        g.drawRect (getLocalBounds(), 1);
    }

    if (isGridVisible)
        paintGrid (g);

    if (isFlat)
    {
        g.setColour (findColour (fillColourId));
        g.fillPath (response);
        g.setColour (findColour (lineColourId));
        g.strokePath (response, juce::PathStrokeType (1.0f));
    }
    else
    {
        drawOutlinedPath (g, response, getWidth(), getHeight(), true);
    }
}

void FilterGraph::paintGrid (juce::Graphics& g) const
{
    constexpr int labelHeight = 14;

    // Small graphs have no room for the scale.
    if (getLineY (1) >= (float) labelHeight)
    {
        const juce::String text (juce::roundToInt (gridGain));
        const auto drawLabel = [&] (const juce::String& label, float y) { g.drawText (label + " dB", 6, (int) y, 45, labelHeight, juce::Justification::left); };

        g.setColour (juce::Colour (0xaaffffff));
        g.setFont (EmbeddedFonts::getRegularFont (13.0f));
        drawLabel ("+" + text, getLineY (1) - (float) labelHeight);
        drawLabel ("-" + text, getLineY (numGridLines) + 1.0f);
    }

    g.setColour (juce::Colour (0x22ffffff));
    juce::Path grid;

    for (int line = 1; line <= numGridLines; ++line)
    {
        grid.startNewSubPath (0.0f, getLineY (line));
        grid.lineTo ((float) getWidth(), getLineY (line));
    }

    // 30, 40 ... 100, 200 ... 10000
    for (auto frequency = 30.0f, step = 10.0f; frequency < highFrequency; frequency += step)
    {
        if (frequency >= 10.0f * step)
            step *= 10.0f;

        grid.startNewSubPath (getXForFrequency (frequency), margin);
        grid.lineTo (getXForFrequency (frequency), (float) getHeight() - margin);
    }

    g.strokePath (grid, juce::PathStrokeType (0.5f));
}

} // namespace orva
