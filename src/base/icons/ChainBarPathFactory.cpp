#include "base/icons/ChainBarPathFactory.h"

namespace orva
{

namespace
{
// All icons stand in a square of 100 units.
using juce::Path;

void addDot (Path& p, float x, float y, float radius)
{
    p.addEllipse (x - radius, y - radius, 2.0f * radius, 2.0f * radius);
}

/** The outline of a line: "m 0 50 l 100 50" draws from left to right. */
Path createLine (const char* line, float thickness = 10.0f)
{
    Path centre, outline;
    centre.restoreFromString (line);
    juce::PathStrokeType (thickness, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (outline, centre);
    return outline;
}

Path createShape (const char* outline)
{
    Path p;
    p.restoreFromString (outline);
    return p;
}

Path createMidi()
{
    auto p = createLine ("m 50 5 c 75 5 95 25 95 50 c 95 75 75 95 50 95 c 25 95 5 75 5 50 c 5 25 25 5 50 5 z", 8.0f);

    for (int i = 0; i < 5; ++i)
    {
        const auto pin = juce::Point<float> (50.0f, 50.0f).getPointOnCircumference (29.0f, juce::MathConstants<float>::pi * (float) (i - 2) / 4.0f);
        addDot (p, pin.x, pin.y, 6.0f);
    }

    return p;
}

Path createGain()
{
    Path p;
    p.addRectangle (10.0f, 65.0f, 20.0f, 25.0f);
    p.addRectangle (40.0f, 40.0f, 20.0f, 50.0f);
    p.addRectangle (70.0f, 10.0f, 20.0f, 80.0f);
    return p;
}

Path createPitch()  { return createLine ("m 8 50 c 18 5 36 5 50 50 c 64 95 82 95 92 50", 12.0f); }

Path createFx()
{
    return createShape ("m 5 15 l 45 15 45 28 19 28 19 44 40 44 40 57 19 57 19 85 5 85 z "
                        "m 48 15 l 64 15 73 36 82 15 97 15 82 50 97 85 82 85 73 64 64 85 48 85 63 50 z");
}

Path createSampleStart()    { return createShape ("m 15 10 l 30 10 30 90 15 90 z m 40 10 l 90 50 40 90 z"); }

Path createGroupFade()
{
    auto p = createLine ("m 15 25 l 85 75 m 15 75 l 85 25");
    p.addRectangle (2.0f, 10.0f, 10.0f, 80.0f);
    p.addRectangle (88.0f, 10.0f, 10.0f, 80.0f);
    return p;
}

Path createSpeaker()
{
    auto p = createLine ("m 66 34 q 78 50 66 66 m 78 20 q 100 50 78 80", 8.0f);
    p.addPath (createShape ("m 5 35 l 25 35 52 12 52 88 25 65 5 65 z"));
    return p;
}

Path createMasterEffects()  { return createLine ("m 15 10 l 15 55 85 55 85 10 m 50 10 l 50 92", 12.0f); }

Path createScript()
{
    auto p = createLine ("m 28 8 c 8 8 24 46 8 50 c 24 54 8 92 28 92 m 72 8 c 92 8 76 46 92 50 c 76 54 92 92 72 92", 8.0f);

    for (auto x : { 34.0f, 50.0f, 66.0f })
        addDot (p, x, 50.0f, 5.0f);

    return p;
}

Path createPolyphonicEffects()
{
    Path p;

    for (auto x : { 18.0f, 50.0f, 82.0f })
        for (auto y : { 18.0f, 50.0f, 82.0f })
            addDot (p, x, y, 11.0f);

    return p;
}

Path createVoiceStartModulator()
{
    auto p = createLine ("m 4 75 l 50 75 50 25 96 25", 8.0f);
    addDot (p, 50.0f, 75.0f, 10.0f);
    addDot (p, 50.0f, 25.0f, 10.0f);
    return p;
}

Path createTimeVariantModulator()
{
    auto p = createLine ("m 10 50 c 20 0 40 0 50 50 c 60 100 80 100 90 50", 8.0f);
    addDot (p, 10.0f, 50.0f, 10.0f);
    addDot (p, 90.0f, 50.0f, 10.0f);
    return p;
}

Path createEnvelope()
{
    auto p = createLine ("m 6 92 l 30 20 55 20 q 62 80 94 92", 8.0f);
    addDot (p, 30.0f, 20.0f, 10.0f);
    addDot (p, 55.0f, 20.0f, 10.0f);
    return p;
}
} // namespace

Path ChainBarPathFactory::createPath (const juce::String& name) const
{
    static constexpr Icon icons[] {
        { "midi", createMidi },
        { "gain", createGain },
        { "pitch", createPitch },
        { "fx", createFx },
        { "sample-start", createSampleStart },
        { "group-fade", createGroupFade },
        { "speaker", createSpeaker },
        { "master-effects", createMasterEffects },
        { "script", createScript },
        { "polyphonic-effects", createPolyphonicEffects },
        { "voice-start-modulator", createVoiceStartModulator },
        { "time-variant-modulator", createTimeVariantModulator },
        { "envelope", createEnvelope },
    };

    return createFrom (icons, name);
}

} // namespace orva
