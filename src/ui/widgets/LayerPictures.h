#pragma once

#include <map>
#include "scripting/graphics/DrawActions.h"

namespace orva
{

/** Draws the layers that a script has blurred, masked or given a shadow, which takes long, and keeps them until their panel has another
    drawing or zoom. All panels of the process share a limit of memory: what was shown last stays. Message thread. */
class LayerPictures
{
public:
    struct Picture
    {
        juce::Image image;              ///< null when there is nothing to see
        juce::Point<int> position;      ///< within the panel, in pixels of the picture
    };

    /** The size is that of the panel in pixels, the scale says how many of them belong to one of its own. The background is what the layer
        starts with, or null. */
    Picture get (DrawActions::ActionBase&, float scale, int width, int height, const juce::Image& background);

private:
    using Key = std::tuple<const DrawActions::ActionBase*, float, int, int>;

    struct Entry
    {
        DrawActions::ActionBase::Ptr layer;
        Picture picture;
        size_t backgroundHash = 0;
        juce::uint64 lastUse = 0;

        size_t getSize() const      { return (size_t) picture.image.getWidth() * (size_t) picture.image.getHeight() * 4; }
    };

    void makeRoom();

    std::map<Key, Entry> entries;
    juce::uint64 numUses = 0;
};

} // namespace orva
