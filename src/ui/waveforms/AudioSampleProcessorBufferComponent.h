#pragma once

#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"
#include "ui/waveforms/AudioSampleBufferComponentBase.h"

namespace orva
{

class AudioSampleProcessor;

/** Shows the file of a module that plays one, and changes its file and range. */
class AudioSampleProcessorBufferComponent : public AudioSampleBufferComponentBase,
                                            private SafeChangeListener,
                                            private juce::Timer
{
public:
    AudioSampleProcessorBufferComponent (MainController*, Processor*);

    /** Null, or a module that plays no file, leaves the display empty. */
    void setConnectedModule (Processor*);

    /** Lets a cursor follow what the module plays. */
    void setPositionVisible (bool);

private:
    AudioSampleProcessor* getPlayer() const;
    void updateFromSource();
    void changeListenerCallback (SafeChangeBroadcaster*) override       { updateFromSource(); }
    void timerCallback() override;
    void setFile (const juce::String& reference) override;
    void setRange (juce::Range<int>) override;

    WeakReference<Processor> module;
};

} // namespace orva
