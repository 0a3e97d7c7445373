#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** Describes the functions of scripts for completion, as ScriptFunctions.txt tells them. See ApiProviderBase::Holder::buildApiTree. */
juce::ValueTree createScriptApiTree();

/** Tells the first call of a function that "Content" doesn't have, with its place. To the language such a call is undefined, so that its error
    shows later and in another line, or never. */
juce::String findUnknownContentFunction (const juce::String& code, const juce::String& fileName);

} // namespace orva
