#pragma once

#include <stdexcept>
#include "core/factory/FactoryType.h"
#include "core/tree/ChainHandler.h"

namespace orva::test
{

/** Adds a new module at the end of a chain, which deletes it. The room that has the type must be registered. */
inline Processor& addModule (Chain& chain, const juce::Identifier& type, const juce::String& id)
{
    auto created = chain.getFactoryType()->createProcessorByType (type, id);

    if (created == nullptr)
        throw std::runtime_error ("There is no " + type.toString().toStdString());

    auto& module = *created;
    chain.getHandler()->add (std::move (created), nullptr);
    return module;
}

} // namespace orva::test
