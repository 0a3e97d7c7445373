#include "base/system/OpenFileLimit.h"
#include "base/system/WindowManagerNames.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"

/** When the host loads the library: JUCE's wrapper asks the display before it wants an instance. */
[[maybe_unused]] static const auto isReadyForWindows = [] { orva::registerWindowManagerNames(); return true; }();

/** Called by JUCE's plug-in wrapper whenever a host creates an instance. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    orva::raiseOpenFileLimit();
    return orva::createFrontendProcessor().release();
}
