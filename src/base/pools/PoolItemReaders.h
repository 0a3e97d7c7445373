#pragma once

#include "base/pools/SharedFileReference.h"

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_graphics/juce_graphics.h>

#include <memory>

namespace orva::PoolHelpers
{

/** Reads a resource from its file and describes it in the metadata: an object with the properties that modules ask for and
    pool views list. An object that the metadata holds already is updated, so a reload reaches everybody who keeps it.

    What can't be read changes neither the data nor what it would have described, apart from an image, which becomes null.
*/
void loadFromStream (juce::AudioFormatManager& formats, std::unique_ptr<juce::InputStream> input, juce::AudioBuffer<float>& data, juce::var& metadata);

/** The image is found in juce::ImageCache under the hash code as well. */
void loadFromStream (std::unique_ptr<juce::InputStream> input, juce::int64 hashCode, juce::Image& data, juce::var& metadata);

/** A sample map is XML. */
void loadFromStream (std::unique_ptr<juce::InputStream> input, juce::ValueTree& data, juce::var& metadata);

void loadFromStream (std::unique_ptr<juce::InputStream> input, MidiFileReference& data, juce::var& metadata);
void loadFromStream (std::unique_ptr<juce::InputStream> input, TextFileReference& data, juce::var& metadata);

} // namespace orva::PoolHelpers
