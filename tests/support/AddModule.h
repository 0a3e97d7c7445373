#pragma once

#include <doctest/doctest.h>
#include "core/factory/FactoryType.h"
#include "core/tree/ChainHandler.h"

namespace orva::test
{

/** Adds a new module at the end of a chain, which deletes it. The room that has the type must be registered. */
inline Processor& addModule (Chain& chain, const juce::Identifier& type, const juce::String& id)
{
    auto created = chain.getFactoryType()->createProcessorByType (type, id);
    REQUIRE (created != nullptr);
    auto& module = *created;
    chain.getHandler()->add (std::move (created), nullptr);
    return module;
}

} // namespace orva::test
