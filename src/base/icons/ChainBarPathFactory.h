#pragma once

#include "base/icons/PathFactory.h"

namespace orva
{

/** The symbols of the module tree: one for each kind of module and chain. */
class ChainBarPathFactory : public PathFactory
{
public:
    juce::String getId() const override { return "Processor Icons"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace orva
