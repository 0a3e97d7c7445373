/*
 * Builds waveform icons as closed paths in a box 40 wide and 30 high, with the zero line at 15.
 * Each outline starts at the left end of that line and stops at its right end, so closing it draws
 * the line itself. A name picks its function from a constant table.
 */
#include "ui/widgets/WaveformIcons.h"

namespace orva
{

// The list must hold at least one point, since the first one starts the path.
static juce::Path joinPoints (std::initializer_list<juce::Point<float>> points)
{
    juce::Path path;
    path.startNewSubPath (*points.begin());

    for (const auto& point : points)
        path.lineTo (point);

    path.closeSubPath();
    return path;
}

static juce::Path createSine()
{
    juce::Path path;
    path.startNewSubPath (0, 15);
    // The crest is at (10, 0), the crossing at (20, 15) and the trough at (30, 30).
    path.cubicTo (0, 15, 5, 0, 10, 0);
    path.cubicTo (15, 0, 20, 15, 20, 15);
    path.cubicTo (20, 15, 25, 30, 30, 30);
    path.cubicTo (35, 30, 40, 15, 40, 15);
    path.closeSubPath();
    return path;
}

static juce::Path createTriangle()      { return joinPoints ({ { 0, 15 }, { 10, 0 }, { 20, 15 }, { 30, 30 }, { 40, 15 } }); }
static juce::Path createSaw()           { return joinPoints ({ { 0, 15 }, { 0, 0 }, { 20, 15 }, { 40, 30 }, { 40, 15 } }); }
static juce::Path createSquare()        { return joinPoints ({ { 0, 15 }, { 0, 0 }, { 20, 0 }, { 20, 15 }, { 20, 30 }, { 40, 30 }, { 40, 15 } }); }

static juce::Path createNoise()
{
    return joinPoints ({ { 0, 15 }, { 0, 0 }, { 5, 0 }, { 5, 25 }, { 10, 25 }, { 10, 20 }, { 15, 20 }, { 15, 5 }, { 20, 5 }, { 20, 25 }, { 25, 25 },
                         { 25, 10 }, { 30, 10 }, { 30, 5 }, { 35, 5 }, { 35, 30 }, { 40, 30 }, { 40, 15 } });
}

juce::Path WaveformIcons::createPath (const juce::String& name) const
{
    static constexpr Icon icons[] { { "sine", createSine }, { "triangle", createTriangle }, { "saw", createSaw }, { "square", createSquare }, { "noise", createNoise } };
    return createFrom (icons, name);
}

} // namespace orva
