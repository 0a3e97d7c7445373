#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** A module that streams samples from disk, as the sample manager sees it. */
class SamplerModule
{
public:
    virtual ~SamplerModule() = default;

    /** The sampler was asked to load the starts of its samples while the manager held that back. */
    virtual bool isPreloadRefreshDeferred() const = 0;

    /** The first file that its samples need and that isn't there; empty when it could play them all. */
    virtual juce::String findMissingSample() const = 0;

    /** Loads the starts of all samples. Called on the sample-loading thread with the instrument silent. */
    virtual void preloadAllSamples() = 0;

    /** 2 for a slow disk, which needs longer starts; else 1. Any thread but the audio thread. */
    virtual void setPreloadMultiplier (int) = 0;

    /** A sampler in a group always has as many voices as the group. */
    virtual void setVoiceAmount (int) = 0;
};

} // namespace orva
