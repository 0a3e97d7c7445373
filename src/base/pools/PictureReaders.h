#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva::PictureReaders
{

/** In place of JUCE's: these go on behind an error of the system's libraries, which ends the process, and a GIF makes them write anywhere.
    Null for a damaged picture, and for one that is larger than any picture of an interface. */
juce::Image readPng (const void* data, size_t numBytes);
juce::Image readJpeg (const void* data, size_t numBytes);

/** The first picture of it. */
juce::Image readGif (const void* data, size_t numBytes);

} // namespace orva::PictureReaders
