#include "base/system/WindowManagerNames.h"

#include <juce_core/juce_core.h>

namespace orva
{

namespace
{
/** A connection of its own, kept until the plug-in is unloaded: the display forgets the names when its last client leaves. */
class NameRegistration
{
public:
    NameRegistration()
    {
        const auto openDisplay = get<void* (*) (const char*)> ("XOpenDisplay");
        const auto registerName = get<unsigned long (*) (void*, const char*, int)> ("XInternAtom");

        if (openDisplay == nullptr || registerName == nullptr || (display = openDisplay (nullptr)) == nullptr)
            return;

        for (auto* name : { "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "_NET_WM_PING", "WM_CHANGE_STATE", "WM_STATE",
                            "_NET_WM_WINDOW_TYPE", "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN" })
            registerName (display, name, 0);
    }

    ~NameRegistration()
    {
        if (display != nullptr)
            get<int (*) (void*)> ("XCloseDisplay") (display);
    }

private:
    template <typename Function>
    Function get (const char* name) { return reinterpret_cast<Function> (library.getFunction (name)); }

    juce::DynamicLibrary library { "libX11.so.6" };      // hosts without windows may lack it
    void* display = nullptr;
};
}

void registerWindowManagerNames()
{
    static const NameRegistration registration;
}

} // namespace orva
