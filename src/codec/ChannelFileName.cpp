/*
 * Builds the names of channel files and recognises such names by building them again.
 */
#include "codec/ChannelFileName.h"
#include "base/checked/CheckedInput.h"

namespace olac
{

juce::String getChannelFileName (const juce::String& monolithReference, int channelIndex)
{
    return monolithReference.replaceCharacter ('/', '_') + ".ch" + juce::String (channelIndex + 1);
}

bool isChannelFileName (const juce::String& name)
{
    const auto reference = name.upToLastOccurrenceOf (".ch", false, false);
    const auto number = name.getTrailingIntValue();
    // Comparing with the rebuilt name rejects other spellings: "A.ch01" has the number 1, which
    // gives "A.ch1".
    return orva::checked::isPlainFileName (name) && reference.isNotEmpty() && number > 0 && name == getChannelFileName (reference, number - 1);
}

} // namespace olac
