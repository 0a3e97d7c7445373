#include "ui/documentation/TopbarPaths.h"

namespace orva
{

static juce::Path createFilled (const char* shape)
{
    juce::Path path;
    path.restoreFromString (shape);
    return path;
}

static juce::Path createBackIcon()      { return PathFactory::createOutline ("m 21 12 l 4 12 m 11 5 l 4 12 11 19"); }
static juce::Path createForwardIcon()   { return PathFactory::createOutline ("m 3 12 l 20 12 m 13 5 l 20 12 13 19"); }
static juce::Path createHomeIcon()      { return createFilled ("m 12 2 l 23 12 20 12 20 22 14 22 14 15 10 15 10 22 4 22 4 12 1 12 z"); }
static juce::Path createSelectIcon()    { return createFilled ("m 6 2 l 6 20 10.5 16 13.5 22.5 16.5 21 13.5 14.8 19.5 14 z"); }
static juce::Path createBookIcon()      { return PathFactory::createOutline ("m 12 6 c 9 3.5 5 3.5 2 4.5 l 2 19 c 5 18 9 18 12 20.5 c 15 18 19 18 22 19 l 22 4.5 c 19 3.5 15 3.5 12 6 l 12 20.5", 2.0f); }
static juce::Path createNightIcon()     { return createFilled ("m 15 2 c 6 3 2 9 4 15 c 6 21 12 24 20 19 c 13 19 8 12 15 2 z"); }

/** Arrows in all four directions */
static juce::Path createDragIcon()
{
    return PathFactory::createOutline ("m 12 2 l 12 22 m 2 12 l 22 12 m 9 5 l 12 2 15 5 m 9 19 l 12 22 15 19 m 5 9 l 2 12 5 15 m 19 9 l 22 12 19 15", 2.0f);
}

static juce::Path createSearchIcon()
{
    auto path = PathFactory::createOutline ("m 15 15 l 22 22", 3.5f);
    path.addEllipse (2.0f, 2.0f, 15.0f, 15.0f);
    path.addEllipse (4.8f, 4.8f, 9.4f, 9.4f);
    path.setUsingNonZeroWinding (false);
    return path;
}

static juce::Path createSunIcon()
{
    juce::Path path;
    path.addEllipse (7.0f, 7.0f, 10.0f, 10.0f);

    for (int i = 0; i < 8; ++i)
    {
        const juce::Point<float> centre (12.0f, 12.0f);
        const auto angle = juce::MathConstants<float>::pi * (float) i / 4.0f;
        path.addLineSegment ({ centre.getPointOnCircumference (7.5f, angle), centre.getPointOnCircumference (11.5f, angle) }, 2.0f);
    }

    return path;
}

/** An arrow that turns */
static juce::Path createRebuildIcon()
{
    juce::Path arc, path;
    arc.addCentredArc (12.0f, 12.0f, 8.0f, 8.0f, 0.0f, 0.9f, 5.8f, true);
    juce::PathStrokeType (2.8f).createStrokedPath (path, arc);
    path.addTriangle (5.0f, 1.0f, 13.5f, 3.5f, 7.0f, 9.5f);
    return path;
}

/** Lines with a dot before each */
static juce::Path createContentsIcon()
{
    auto path = PathFactory::createOutline ("m 8 5 l 22 5 m 8 12 l 22 12 m 8 19 l 22 19");

    for (const auto y : { 5.0f, 12.0f, 19.0f })
        path.addEllipse (1.0f, y - 2.0f, 4.0f, 4.0f);

    return path;
}

/** A pencil */
static juce::Path createEditIcon()      { return createFilled ("m 2 22 l 3.5 15.5 15 4 20 9 8.5 20.5 z m 16.5 2.5 l 18 1 23 6 21.5 7.5 z"); }

static juce::Path createLockIcon()
{
    auto path = PathFactory::createOutline ("m 7 11 l 7 7.5 c 7 1 17 1 17 7.5 l 17 11");
    path.addRoundedRectangle (4.0f, 10.5f, 16.0f, 12.0f, 1.5f);
    return path;
}

juce::Path TopbarPaths::createPath (const juce::String& name) const
{
    static constexpr Icon icons[] { { "back", createBackIcon }, { "forward", createForwardIcon }, { "search", createSearchIcon }, { "home", createHomeIcon },
                                    { "drag", createDragIcon }, { "select", createSelectIcon }, { "sun", createSunIcon }, { "night", createNightIcon },
                                    { "book", createBookIcon }, { "rebuild", createRebuildIcon },
                                    { "toc", createContentsIcon }, { "edit", createEditIcon }, { "lock", createLockIcon } };
    return createFrom (icons, name);
}

} // namespace orva
