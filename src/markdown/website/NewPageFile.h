#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Creates a page that says that it is still to be written. An existing one stays as it is.
    @returns the page's file, which always has the extension ".md"; it doesn't exist when it can't be written */
juce::File createNewPageFile (const juce::File&);

} // namespace orva
