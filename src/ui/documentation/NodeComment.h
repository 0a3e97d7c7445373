#pragma once

#include "markdown/renderer/MarkdownRenderer.h"

namespace orva
{

/** How the comments of signal graphs' nodes look. */
MarkdownStyleData createNodeCommentStyle (juce::Colour highlight);

/** Tells the graphs how high a comment is: see scriptnode::HelpManager. */
void installNodeCommentMeasurer();

} // namespace orva
