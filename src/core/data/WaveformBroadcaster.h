#pragma once

#include <atomic>
#include <functional>
#include "base/notices/SuspendableTimer.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

/** Mix-in of every module whose waveform the interface draws. The module raises a flag when its waveform has changed, on
    any thread; the displays get the new tables on the message thread. */
class WaveformBroadcaster : public SuspendableTimer::Manager,
                            private SuspendableTimer
{
public:
    ~WaveformBroadcaster() override;

    struct WaveformValues
    {
        const float* values = nullptr;    ///< valid until the next call
        int numValues = 0;
        float normaliseFactor = 1.0f;     ///< by which a display scales the values
    };

    virtual WaveformValues getWaveformTableValues (int displayIndex) = 0;
    virtual int getNumWaveformDisplays() const    { return 1; }

    void waveformHasChanged() noexcept            { updatePending = true; }

    //==============================================================================
    class Display
    {
    public:
        virtual ~Display() = default;

        /** Which of the module's waveforms it draws. */
        virtual int getDisplayIndex() const = 0;
        virtual void waveformChanged (const WaveformValues&) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addWaveformDisplay (Display*);
    void removeWaveformDisplay (Display* d)       { displays.remove (d); }

    /** Applied to every value before it is drawn. */
    std::function<float (float)> valueConverter = [] (float value) { return value; };

    /** Whether values between two points are interpolated, or the lower point is taken. */
    bool interpolate = true;

    void suspendStateChanged (bool shouldBeSuspended) override    { suspendTimer (shouldBeSuspended); }

private:
    void timerCallback() override;

    std::atomic<bool> updatePending { false };
    WeakListenerList<Display> displays;

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
