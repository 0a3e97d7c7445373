#include "tools/host/Display.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace host
{

namespace
{
/** A connection of our own beside JUCE's */
::Display* getDisplay()
{
    static auto* const display = XOpenDisplay (nullptr);
    return display;
}
}

Screenshot takeScreenshot (unsigned long window)
{
    Screenshot result;
    XWindowAttributes attributes {};
    auto* display = getDisplay();

    if (display == nullptr || XGetWindowAttributes (display, window, &attributes) == 0)
        return result;

    auto* image = XGetImage (display, window, 0, 0, static_cast<unsigned> (attributes.width), static_cast<unsigned> (attributes.height), AllPlanes, ZPixmap);

    if (image == nullptr)
        return result;

    result.width = attributes.width;
    result.height = attributes.height;

    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < result.width; ++x)
            result.pixels.push_back (0xff000000u | static_cast<uint32_t> (XGetPixel (image, x, y)));

    XDestroyImage (image);
    return result;
}

} // namespace host
