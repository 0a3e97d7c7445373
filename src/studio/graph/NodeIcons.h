#pragma once

#include "base/icons/PathFactory.h"

namespace scriptnode
{

/** The icons of the graph editor. The first ones, up to "clipboard", are those of nodes. */
class NodeIcons : public orva::PathFactory
{
public:
    juce::String getId() const override             { return "Scriptnode"; }

    /** Containers with a number in their name share one icon: "frame2_block", "fix32_block". */
    juce::Path createPath (const juce::String& name) const override;

    juce::Array<IconEntry> listIcons() const override;

    /** Fits the icon into the area and fills it with the present colour. */
    static void draw (juce::Graphics&, const juce::Path& icon, juce::Rectangle<float> area);
};

} // namespace scriptnode
