#include "tools/host/Plugin.h"

namespace host
{

Plugin::Plugin (const juce::File& vst3)
{
    formats.addDefaultFormats();

    juce::OwnedArray<juce::PluginDescription> found;

    for (auto* format : formats.getFormats())
        format->findAllTypesForFile (found, vst3.getFullPathName());

    if (found.isEmpty())
        juce::ConsoleApplication::fail ("No VST3 plug-in in " + vst3.getFullPathName());

    description = *found[0];
}

PluginPointer Plugin::create (double sampleRate, int largestBlock)
{
    juce::String problem;
    auto instance = formats.createPluginInstance (description, sampleRate, largestBlock, problem);

    if (instance == nullptr)
        juce::ConsoleApplication::fail ("Could not create " + description.name + ": " + problem);

    return instance;
}

juce::AudioProcessorParameter& findParameter (juce::AudioPluginInstance& plugin, const juce::String& nameOrIndex)
{
    const auto& parameters = plugin.getParameters();

    for (auto* parameter : parameters)
        if (parameter->getName (1000) == nameOrIndex)
            return *parameter;

    if (! nameOrIndex.containsOnly ("0123456789") || ! juce::isPositiveAndBelow (nameOrIndex.getIntValue(), parameters.size()))
        juce::ConsoleApplication::fail ("There is no parameter " + nameOrIndex.quoted());

    return *parameters[nameOrIndex.getIntValue()];
}

} // namespace host
