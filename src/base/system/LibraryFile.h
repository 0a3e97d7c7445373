#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Opens a dynamic library that may be damaged. One that ends too early, such as half a download, would end the whole process. */
bool openLibraryFile (juce::DynamicLibrary&, const juce::File&);

} // namespace orva
