#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "base/threads/WeakReference.h"
#include "core/data/WaveformBroadcaster.h"
#include "core/tree/Processor.h"

namespace orva
{

/** Draws one period of what a module plays; a flat line while it is bypassed. */
class WaveformComponent : public juce::Component,
                          private WaveformBroadcaster::Display,
                          private SafeChangeListener
{
public:
    enum ColourIds
    {
        bgColour = 1024,
        fillColour,
        lineColour
    };

    /** @param displayIndex   which of its waveforms, for modules with several */
    explicit WaveformComponent (Processor*, int displayIndex = 0);
    ~WaveformComponent() override;

    void setUseFlatDesign (bool shouldBeFlat);

    void paint (juce::Graphics&) override;
    void resized() override                                         { rebuildPath(); }

private:
    WaveformBroadcaster* getBroadcaster() const noexcept            { return dynamic_cast<WaveformBroadcaster*> (module.get()); }
    int getDisplayIndex() const override                            { return index; }
    void waveformChanged (const WaveformBroadcaster::WaveformValues&) override;
    void changeListenerCallback (SafeChangeBroadcaster*) override;
    void rebuildPath();

    const WeakReference<Processor> module;
    const int index;
    std::vector<float> values;          ///< copied, since a module may unload its table
    juce::Path path;
    bool isFlat = false, isBypassed = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveformComponent)
};

} // namespace orva
