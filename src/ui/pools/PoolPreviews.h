#pragma once

#include "core/pools/SharedPoolBase.h"

namespace orva::PoolHelpers
{

// Pictures of what pools hold, made at once on the calling thread. Without data they are the placeholder.

/** The waveform of the first two channels. */
juce::Image makePreviewImage (const std::shared_ptr<const juce::AudioBuffer<float>>&, float width);

/** The notes of its first track. */
juce::Image makePreviewImage (const std::shared_ptr<const MidiFileReference>&, float width);

/** Which keys and velocities the samples of a map cover. */
juce::Image makePreviewImage (const std::shared_ptr<const juce::ValueTree>& sampleMap, float width);

/** Smaller if it has to be. Of a very high image, such as a filmstrip, only the top. */
juce::Image makePreviewImage (const std::shared_ptr<const juce::Image>&, float width);

} // namespace orva::PoolHelpers
