#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <vector>

namespace orva
{

/** Typical data of every kind that has a dictionary, each sample in the form that is compressed later. Made from the
    texts in corpus/ and the same on every run.
*/
class Corpus
{
public:
    using Samples = std::vector<juce::MemoryBlock>;

    explicit Corpus (const juce::File& folder);

    Samples createModules();
    Samples createUserPresets();
    Samples createSampleMaps();
    Samples createScripts();

private:
    juce::ValueTree createModule (const juce::String& line);
    juce::ValueTree createControl (int index);
    juce::ValueTree createSample (int index, int numMics);
    juce::String createScript();
    juce::String createStatement();

    const juce::String& pick (const juce::StringArray& texts)      { return texts.getReference (random.nextInt (texts.size())); }

    juce::StringArray modules, scriptCalls;
    juce::Random random { 1 };
};

} // namespace orva
