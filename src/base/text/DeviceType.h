#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The devices for which an interface may hold its own data. */
struct DeviceType
{
    enum Type
    {
        Desktop,
        iPad,
        iPadAUv3,
        iPhone,
        iPhoneAUv3,
        numDevices
    };

    /** -1 stands for the desktop; other numbers that are no device have no name. */
    static juce::String getDeviceName (int type = Desktop)
    {
        static constexpr const char* names[] { "Desktop", "iPad", "iPadAUv3", "iPhone", "iPhoneAUv3" };

        if (type == -1)
            type = Desktop;

        return juce::isPositiveAndBelow (type, (int) numDevices) ? names[type] : "";
    }
};

} // namespace orva
