#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Describes the functions of scripts for completion, as ScriptFunctions.txt tells them. See ApiProviderBase::Holder::buildApiTree. */
juce::ValueTree createScriptApiTree();

} // namespace orva
