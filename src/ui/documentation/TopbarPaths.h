#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The icons of the documentation viewer, drawn in a square of 24: "back", "forward", "search", "home", "drag", "select", "sun", "night", "book",
    "rebuild", "toc", "edit" and "lock". */
class TopbarPaths : public PathFactory
{
public:
    juce::String getId() const override     { return "Markdown Preview"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
