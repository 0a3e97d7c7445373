/*
 * Prints what a host can learn from a plug-in without playing it: its description, buses, latency,
 * programs and parameters. A fresh instance supplies all but the description.
 */
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

namespace
{
// Shows the default layout of each bus rather than the current one, so a bus that is off is still
// listed with its channels.
void printBuses (juce::AudioPluginInstance& plugin, bool inputs)
{
    std::cout << (inputs ? "Inputs: " : "Outputs: ") << plugin.getBusCount (inputs) << "\n";

    for (int i = 0; i < plugin.getBusCount (inputs); ++i)
    {
        const auto* bus = plugin.getBus (inputs, i);
        std::cout << "  " << bus->getName() << ", " << bus->getDefaultLayout().getDescription() << (bus->isEnabled() ? "" : ", off") << "\n";
    }
}
}

void printInfo (Plugin& plugin, const Arguments&)
{
    const auto instance = plugin.create();
    const auto& description = plugin.getDescription();

    std::cout << description.name << " " << description.version << " by " << description.manufacturerName << ", " << description.category
              << (description.isInstrument ? ", an instrument" : "") << "\n";
    printBuses (*instance, true);
    printBuses (*instance, false);
    std::cout << "Latency: " << instance->getLatencySamples() << " samples\n";

    std::cout << "Programs: " << instance->getNumPrograms() << "\n";

    for (int i = 0; i < instance->getNumPrograms(); ++i)
        std::cout << "  " << i << " " << instance->getProgramName (i) << "\n";

    // The others are how a VST3 plug-in receives MIDI controllers.
    juce::Array<juce::AudioProcessorParameter*> parameters = instance->getParameters();
    // Works on a copy of the list, so the instance keeps all its parameters.
    parameters.removeIf ([] (auto* parameter) { return ! parameter->isAutomatable(); });
    std::cout << "Parameters: " << parameters.size() << "\n";

    // The index is the one in the plug-in's full list, so the numbers can have gaps where
    // parameters were left out.
    for (auto* parameter : parameters)
        std::cout << "  " << parameter->getParameterIndex() << " " << parameter->getName (1000) << " = "
                  << parameter->getText (parameter->getValue(), 100) << " " << parameter->getLabel() << "\n";
}

} // namespace host
