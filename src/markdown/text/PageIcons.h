#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The icons of page footers, "next" and "discussion", and one for copying. */
class PageIcons : public PathFactory
{
public:
    juce::String getId() const override     { return "FooterFactory"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
