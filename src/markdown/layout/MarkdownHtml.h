#pragma once

#include "markdown/layout/HtmlTags.h"
#include "markdown/links/MarkdownLink.h"

#include <juce_graphics/juce_graphics.h>

namespace orva::markdownHtml
{

/** The content between the tags, and a line end. */
juce::String createHtmlTag (const juce::String& content, const juce::String& tag, const juce::String& attributes = {});

/** Text between quotes, and any other */
juce::String escape (const juce::String&);

/** Such as `class="comment"` */
juce::String createAttribute (const char* name, const juce::String& value);

/** As large as the link says. The source is another one where the link is still to be put in. */
juce::String createImageTag (const MarkdownLink&, const juce::String& source = {});

/** Links lead to "{LINK0}", "{LINK1}"..., counted on from `linkCounter`. The tags of the page stay tags, and all else is read as it was written. */
juce::String styledTextToHtml (const juce::AttributedString&, int& linkCounter, const HtmlTags&);

} // namespace orva::markdownHtml
