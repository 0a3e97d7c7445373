#include "core/data/WaveformBroadcaster.h"

namespace orva
{

WaveformBroadcaster::~WaveformBroadcaster()
{
    stopTimer();
}

/** The timer waits for the first one: it would ask a module that is still being made on another thread. */
void WaveformBroadcaster::addWaveformDisplay (Display* display)
{
    displays.add (display);
    startTimer (30);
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
