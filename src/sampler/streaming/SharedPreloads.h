#pragma once

#include <memory>
#include "codec/SampleBuffer.h"

namespace orva
{

/** The starts of samples are in memory once, however many instances of an instrument play them. Any thread. */
namespace SharedPreloads
{
    using Ptr = std::shared_ptr<olac::SampleBuffer>;

    /** @param key   tells all that the audio depends on: its source, and which part of it is played how
        @returns     null while nobody holds this one. Don't write to what is shared. */
    Ptr find (const juce::String& key);

    /** Shares a buffer until its last holder lets go. Another thread may have been faster: then its buffer is the shared one. */
    Ptr add (const juce::String& key, olac::SampleBuffer&&);
}

} // namespace orva
