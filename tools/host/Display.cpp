#include "tools/host/Display.h"

#include <X11/Xlib.h>

namespace host
{

void registerWindowManagerNames()
{
    constexpr const char* names[] = { "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "_NET_WM_PING", "WM_CHANGE_STATE", "WM_STATE" };

    // Never closed: the server forgets the names when its last client leaves.
    if (auto* display = XOpenDisplay (nullptr))
        for (auto* name : names)
            XInternAtom (display, name, False);
}

} // namespace host
