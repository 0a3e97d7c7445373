#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The icons of pages: "next", "discussion", "copy" and "warning". */
class PageIcons : public PathFactory
{
public:
    juce::String getId() const override     { return "FooterFactory"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
