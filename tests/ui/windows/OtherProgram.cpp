#include "tests/ui/windows/OtherProgram.h"
#include "base/system/WindowManagerNames.h"
#include "tests/support/Messages.h"

#include <X11/Xlib.h>

namespace orva::test
{

/** Before JUCE looks for the names. */
[[maybe_unused]] static const auto isReadyForWindows = [] { registerWindowManagerNames(); return true; }();

namespace
{
/** A connection beside JUCE's, as that of another program. */
::Display* getDisplay()
{
    static auto* const display = XOpenDisplay (nullptr);
    return display;
}

void giveFocusTo (::Window window)
{
    // The window manager may still be busy with the window.
    waitUntil ([window]
    {
        ::Window focused = 0;
        int ignored = 0;
        XWindowAttributes attributes {};

        if (XGetWindowAttributes (getDisplay(), window, &attributes) != 0 && attributes.map_state == IsViewable)
            XSetInputFocus (getDisplay(), window, RevertToParent, CurrentTime);

        XGetInputFocus (getDisplay(), &focused, &ignored);
        return focused == window;
    });

    pumpMessages (10);
}
}

struct OtherProgram::Window
{
    ::Window handle = XCreateSimpleWindow (getDisplay(), DefaultRootWindow (getDisplay()), 1000, 800, 100, 100, 0, 0, 0);
};

OtherProgram::OtherProgram() : window (std::make_unique<Window>())
{
    XMapWindow (getDisplay(), window->handle);
    XSync (getDisplay(), 0);
}

OtherProgram::~OtherProgram()
{
    XDestroyWindow (getDisplay(), window->handle);
    XSync (getDisplay(), 0);
}

void OtherProgram::takeKeyboard()                               { giveFocusTo (window->handle); }
void OtherProgram::giveKeyboardTo (juce::Component& component)  { giveFocusTo (reinterpret_cast<::Window> (component.getWindowHandle())); }

void OtherProgram::type (const char* letters)
{
    ::Window focused = 0;
    int ignored = 0;
    XGetInputFocus (getDisplay(), &focused, &ignored);

    for (auto* letter = letters; *letter != 0; ++letter)
    {
        XKeyEvent event {};
        event.display = getDisplay();
        event.window = focused;
        event.root = DefaultRootWindow (getDisplay());
        event.same_screen = 1;
        event.keycode = XKeysymToKeycode (getDisplay(), static_cast<KeySym> (*letter));

        for (const auto type : { KeyPress, KeyRelease })
        {
            event.type = type;
            XSendEvent (getDisplay(), focused, 1, type == KeyPress ? KeyPressMask : KeyReleaseMask, reinterpret_cast<XEvent*> (&event));
        }
    }

    XSync (getDisplay(), 0);
    pumpMessages (30);
}

} // namespace orva::test
