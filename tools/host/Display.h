#pragma once

#include <cstdint>
#include <vector>

namespace host
{

struct Screenshot
{
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;       /**< row after row, 0xffrrggbb */
};

/** What the screen shows of an X window, whoever drew it. Empty when the window is gone. */
Screenshot takeScreenshot (unsigned long window);

} // namespace host
