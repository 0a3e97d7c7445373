#include "plugin/FrontendProcessor.h"

/** Called by JUCE's plug-in wrapper whenever a host creates an instance. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new orva::FrontendProcessor();
}
