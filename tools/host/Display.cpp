#include "tools/host/Display.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace host
{

namespace
{
/** A connection of our own beside JUCE's. Never closed: the server forgets its names when the last client leaves. */
::Display* getDisplay()
{
    static auto* const display = XOpenDisplay (nullptr);
    return display;
}
}

void registerWindowManagerNames()
{
    constexpr const char* names[] = { "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "_NET_WM_PING", "WM_CHANGE_STATE", "WM_STATE" };

    if (auto* display = getDisplay())
        for (auto* name : names)
            XInternAtom (display, name, False);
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
