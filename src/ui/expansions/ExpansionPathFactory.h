#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The icons of expansions, by what can be done with them and by their types. */
class ExpansionPathFactory : public PathFactory
{
public:
    juce::String getId() const override     { return "Expansion Pack"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
