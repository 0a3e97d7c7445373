#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A viewport that tells where it is after each scroll. */
class ViewportWithScrollCallback : public juce::Viewport
{
public:
    /** Held weakly */
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void scrolled (juce::Rectangle<int> visibleArea) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addListener (Listener* listener)       { listeners.add (listener); }
    void removeListener (Listener* listener)    { listeners.remove (listener); }

    void visibleAreaChanged (const juce::Rectangle<int>& newArea) override
    {
        listeners.call ([newArea] (Listener& listener) { listener.scrolled (newArea); });
    }

private:
    WeakListenerList<Listener> listeners;
};

} // namespace orva
