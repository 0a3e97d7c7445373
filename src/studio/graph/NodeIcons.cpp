#include "studio/graph/NodeIcons.h"

namespace scriptnode
{

/*  All are drawn on 24 x 24. */

static juce::Path createOn()
{
    juce::Path circle, path;
    circle.addCentredArc (12.0f, 13.0f, 8.5f, 8.5f, 0.0f, 0.7f, juce::MathConstants<float>::twoPi - 0.7f, true);
    juce::PathStrokeType (3.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (path, circle);
    path.addRoundedRectangle (10.5f, 1.0f, 3.0f, 11.0f, 1.5f);
    return path;
}

static juce::Path createFold()          { return orva::PathFactory::createOutline ("m 5 9 l 12 16 l 19 9", 3.5f); }
static juce::Path createDelete()        { return orva::PathFactory::createOutline ("m 5 5 l 19 19 m 19 5 l 5 19", 3.5f); }
static juce::Path createMove()          { return orva::PathFactory::createOutline ("m 12 3 l 12 17 m 6 11 l 12 17 18 11 m 4 21 l 20 21"); }
static juce::Path createGoto()          { return orva::PathFactory::createOutline ("m 3 12 l 17 12 m 11 6 l 17 12 11 18 m 21 4 l 21 20"); }
static juce::Path createParameter()     { return orva::PathFactory::createOutline ("m 5 3 l 5 21 m 12 3 l 12 21 m 19 3 l 19 21 m 2 14 l 8 14 m 9 7 l 15 7 m 16 16 l 22 16"); }
static juce::Path createSplit()         { return orva::PathFactory::createOutline ("m 12 2 l 12 7 l 5 11 l 5 21 m 12 7 l 19 11 l 19 21"); }
static juce::Path createChain()         { return orva::PathFactory::createOutline ("m 12 1 l 12 4 m 6 4 l 18 4 18 10 6 10 z m 12 10 l 12 14 m 6 14 l 18 14 18 20 6 20 z m 12 20 l 12 23", 2.0f); }
static juce::Path createMulti()         { return orva::PathFactory::createOutline ("m 7 2 l 7 22 m 17 2 l 17 22 m 3 8 l 11 8 11 16 3 16 z m 13 8 l 21 8 21 16 13 16 z", 2.0f); }
static juce::Path createModChain()      { return orva::PathFactory::createOutline ("m 2 12 q 7 0 12 12 q 17 24 22 12", 3.0f); }

static juce::Path createMidiChain()
{
    auto path = orva::PathFactory::createOutline ("m 3 4 l 21 4 21 20 3 20 z", 2.0f);

    for (auto x : { 7.5f, 13.5f })
        path.addRectangle (x, 5.0f, 3.0f, 8.0f);

    return path;
}

/** Bars that rise from left to right, one for each step. */
static juce::Path createOversampling (int numSteps)
{
    juce::Path path;
    const auto width = 20.0f / static_cast<float> (numSteps);

    for (int i = 0; i < numSteps; ++i)
    {
        const auto height = 18.0f * static_cast<float> (i + 1) / static_cast<float> (numSteps);
        path.addRectangle (2.0f + width * static_cast<float> (i), 21.0f - height, width * 0.7f, height);
    }

    return path;
}

static juce::Path createOversample2x()  { return createOversampling (2); }
static juce::Path createOversample4x()  { return createOversampling (4); }
static juce::Path createOversample8x()  { return createOversampling (8); }
static juce::Path createClipboard()     { return orva::PathFactory::createOutline ("m 8 4 l 4 4 4 22 20 22 20 4 16 4 m 8 2 l 16 2 16 6 8 6 z m 8 12 l 16 12 m 8 16 l 14 16", 2.0f); }
static juce::Path createNewNode()       { return orva::PathFactory::createOutline ("m 12 4 l 12 20 m 4 12 l 20 12", 4.0f); }
static juce::Path createFix()           { return orva::PathFactory::createOutline ("m 2 6 l 22 6 22 18 2 18 z m 8.7 6 l 8.7 18 m 15.3 6 l 15.3 18", 2.0f); }
static juce::Path createFrame()         { return orva::PathFactory::createOutline ("m 12 2 l 12 22 m 8 2 l 16 2 m 8 22 l 16 22 m 2 12 l 7 12 m 17 12 l 22 12", 2.0f); }

static juce::Path createDrag()          { return orva::PathFactory::createOutline ("m 4 20 l 20 4 m 10 4 l 20 4 20 14", 3.0f); }
static juce::Path createExport()        { return orva::PathFactory::createOutline ("m 12 15 l 12 2 m 7 7 l 12 2 17 7 m 5 12 l 3 12 3 22 21 22 21 12 19 12"); }
static juce::Path createWrap()          { return orva::PathFactory::createOutline ("m 2 2 l 22 2 22 22 2 22 z m 8 9 l 16 9 16 15 8 15 z"); }
static juce::Path createCode()          { return orva::PathFactory::createOutline ("m 8 6 l 2 12 8 18 m 16 6 l 22 12 16 18 m 14 3 l 10 21", 2.5f); }
static juce::Path createSurround()      { return orva::PathFactory::createOutline ("m 6 2 l 18 2 18 6 6 6 z m 6 18 l 18 18 18 22 6 22 z m 12 6 l 12 9 m 12 15 l 12 18 m 9 12 l 15 12", 2.0f); }

static juce::Path createHelp()
{
    auto path = orva::PathFactory::createOutline ("m 8.5 9 q 8.5 5.5 12 5.5 q 15.5 5.5 15.5 9 q 15.5 11 12 13 l 12 14.5");
    path.addEllipse (10.5f, 16.5f, 3.0f, 3.0f);
    path.addPath (orva::PathFactory::createOutline ("m 12 1.5 q 22.5 1.5 22.5 12 q 22.5 22.5 12 22.5 q 1.5 22.5 1.5 12 q 1.5 1.5 12 1.5 z", 1.5f));
    return path;
}

static juce::Path createSearch()
{
    auto path = orva::PathFactory::createOutline ("m 15 15 l 21 21", 3.5f);
    juce::Path circle, ring;
    circle.addEllipse (3.0f, 3.0f, 13.0f, 13.0f);
    juce::PathStrokeType (2.5f).createStrokedPath (ring, circle);
    path.addPath (ring);
    return path;
}

//==============================================================================
juce::Path NodeIcons::createPath (const juce::String& name) const
{
    static constexpr Icon icons[]
    {
        { "on", createOn }, { "fold", createFold }, { "delete", createDelete }, { "move", createMove }, { "goto", createGoto },
        { "parameter", createParameter }, { "split", createSplit }, { "chain", createChain }, { "multi", createMulti },
        { "modchain", createModChain }, { "midichain", createMidiChain }, { "oversample2x", createOversample2x },
        { "oversample4x", createOversample4x }, { "oversample8x", createOversample8x }, { "clipboard", createClipboard },
        { "newnode", createNewNode }, { "oldnode", createMove },

        { "add", createNewNode }, { "drag", createDrag }, { "export", createExport }, { "wrap", createWrap }, { "code", createCode },
        { "surround", createSurround }, { "help", createHelp }, { "search", createSearch }
    };

    if (name.startsWith ("fix"))
        return createFix();

    return name.contains ("frame") ? createFrame() : createFrom (icons, name);
}

juce::Array<orva::PathFactory::IconEntry> NodeIcons::listIcons() const
{
    juce::Array<IconEntry> entries;

    for (auto* name : { "on", "fold", "delete", "move", "goto", "parameter", "split", "chain", "multi", "modchain", "midichain",
                        "oversample2x", "oversample4x", "oversample8x", "newnode", "oldnode", "clipboard" })
        entries.add ({ normaliseUrlToId (name), name });

    return entries;
}

void NodeIcons::draw (juce::Graphics& g, const juce::Path& icon, juce::Rectangle<float> area)
{
    if (! icon.getBounds().isEmpty() && ! area.isEmpty())
        g.fillPath (icon, icon.getTransformToScaleToFit (area, true));
}

} // namespace scriptnode
