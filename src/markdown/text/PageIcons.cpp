#include "markdown/text/PageIcons.h"

namespace orva
{

static juce::Path createNextIcon()
{
    juce::Path path;
    path.addArrow ({ 2.0f, 12.0f, 22.0f, 12.0f }, 4.0f, 16.0f, 10.0f);
    return path;
}

/** Two speech bubbles */
static juce::Path createDiscussionIcon()
{
    juce::Path path;
    path.addBubble ({ 1.0f, 2.0f, 15.0f, 10.0f }, { 0.0f, 0.0f, 24.0f, 24.0f }, { 5.0f, 16.0f }, 2.0f, 4.0f);
    path.addBubble ({ 9.0f, 13.0f, 14.0f, 7.0f }, { 0.0f, 0.0f, 24.0f, 24.0f }, { 19.0f, 23.5f }, 2.0f, 4.0f);
    return path;
}

/** A sheet before another one */
static juce::Path createCopyIcon()
{
    juce::Path path;
    path.addRoundedRectangle (7.0f, 7.0f, 14.0f, 16.0f, 1.5f);
    path.startNewSubPath (3.0f, 1.0f);
    path.lineTo (17.0f, 1.0f);
    path.lineTo (17.0f, 5.0f);
    path.lineTo (5.0f, 5.0f);
    path.lineTo (5.0f, 18.0f);
    path.lineTo (3.0f, 18.0f);
    path.closeSubPath();
    return path;
}

static juce::Path createWarningIcon()
{
    juce::Path path;
    path.addTriangle (12.0f, 1.0f, 23.5f, 22.0f, 0.5f, 22.0f);
    path.addRectangle (10.8f, 8.0f, 2.4f, 7.0f);
    path.addEllipse (10.6f, 16.6f, 2.8f, 2.8f);
    path.setUsingNonZeroWinding (false);
    return path;
}

juce::Path PageIcons::createPath (const juce::String& name) const
{
    static constexpr Icon icons[] { { "next", createNextIcon }, { "discussion", createDiscussionIcon }, { "copy", createCopyIcon },
                                    { "warning", createWarningIcon } };
    return createFrom (icons, name);
}

} // namespace orva
