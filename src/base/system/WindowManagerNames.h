#pragma once

namespace orva
{

/** JUCE asks the display for the names by which programs speak with a window manager, and where there is none, nobody may have registered
    them: then its first window ends the process. Call this before there can be one. */
void registerWindowManagerNames();

} // namespace orva
