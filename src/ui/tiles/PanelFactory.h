#pragma once

#include <memory>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

class FloatingTile;
class FloatingTileContent;

/** Makes panels and their icons. */
struct PanelFactory
{
    using Creator = std::unique_ptr<FloatingTileContent> (*) (FloatingTile* parent);

    /** An unknown type gives the first one of PanelTypes.h. */
    static std::unique_ptr<FloatingTileContent> createFromId (const juce::Identifier& type, FloatingTile* parent);

    /** 0 for an unknown type. */
    static int getOptionForType (const juce::Identifier& type);

    /** The icon of a menu option; empty for those without one. */
    static juce::Path getPath (int option);

    /** Null when the option has no icon. */
    static std::unique_ptr<juce::DrawablePath> createPathDrawable (int option);
};

/** Null for a type whose panel doesn't exist yet. */
PanelFactory::Creator findPanelCreator (const juce::Identifier& type);

} // namespace orva
