#include "core/data/WaveformBroadcaster.h"

namespace orva
{

WaveformBroadcaster::WaveformBroadcaster()
{
    juce::WeakReference<WaveformBroadcaster> createMaster (this);
    startTimer (30);
}

WaveformBroadcaster::~WaveformBroadcaster()
{
    stopTimer();
    masterReference.clear();
}

void WaveformBroadcaster::timerCallback()
{
    if (! updatePending.exchange (false))
        return;

    for (int i = 0; i < getNumWaveformDisplays(); ++i)
    {
        const auto table = getWaveformTableValues (i);

        displays.call ([&] (Display& display)
        {
            if (display.getDisplayIndex() == i)
                display.waveformChanged (table);
        });
    }
}

} // namespace orva
