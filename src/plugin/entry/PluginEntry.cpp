#include "base/system/OpenFileLimit.h"
#include "base/system/WindowManagerNames.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

/** Called by JUCE's plug-in wrapper whenever a host creates an instance. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    orva::raiseOpenFileLimit();
    orva::registerWindowManagerNames();
    return orva::createFrontendProcessor().release();
}
