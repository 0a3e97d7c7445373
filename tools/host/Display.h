#pragma once

namespace host
{

/** Call it before JUCE is initialised. JUCE expects names on the X server that a window manager registers; on a bare server,
    such as Xvfb, its first window would end the program. */
void registerWindowManagerNames();

} // namespace host
