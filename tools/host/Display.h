#pragma once

#include <cstdint>
#include <vector>

namespace host
{

/** Call it before JUCE is initialised. JUCE expects names on the X server that a window manager registers; on a bare server,
    such as Xvfb, its first window would end the program. */
void registerWindowManagerNames();

struct Screenshot
{
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;       /**< row after row, 0xffrrggbb */
};

/** What the screen shows of an X window, whoever drew it. Empty when the window is gone. */
Screenshot takeScreenshot (unsigned long window);

} // namespace host
