#pragma once

#include "base/graphics/ImageFilters.h"

namespace orva::DrawActions
{

/** The memory that a post-draw action of a layer keeps from pass to pass. */
struct WorkBuffer
{
    juce::Image mask;
    ImageFilters::Scratch blurScratch;
};

/** The pixels of a layer on which its post-draw actions work in one pass, and work buffers handed out in order. */
class PostActionTarget
{
public:
    PostActionTarget (juce::OwnedArray<WorkBuffer>& buffersOfLayer, juce::Image::BitmapData& pixelsOfLayer)
        : workBuffers (buffersOfLayer), bitmap (pixelsOfLayer)
    {
    }

    /** The layer makes one for each of its actions; if they are too few, the last one is shared. */
    WorkBuffer* getNextWorkBuffer()
    {
        if (cursor < workBuffers.size())
            return workBuffers.getUnchecked (cursor++);

        return workBuffers.isEmpty() ? workBuffers.add (new WorkBuffer()) : workBuffers.getLast();
    }

    void addNoise (float amount)  { ImageFilters::applyNoise (bitmap, amount); }
    void boxBlur (int size)       { ImageFilters::applyBoxBlur (bitmap, size, getNextWorkBuffer()->blurScratch); }

    juce::Image::BitmapData& getBitmap() noexcept { return bitmap; }

private:
    juce::OwnedArray<WorkBuffer>& workBuffers;
    juce::Image::BitmapData& bitmap;
    int cursor = 0;
};

} // namespace orva::DrawActions
