#pragma once

#include "base/threads/WakeUp.h"
#include "dsp/convolution/TwoStageFFTConvolver.h"

#include <juce_core/juce_core.h>

#include <atomic>

namespace orva
{
/** Two-stage convolver that can compute the tail on a thread of its own. A job that this thread has not begun when its
    result is due is done by the thread that needs it, so a late background thread costs time but never a gap. */
class MultithreadedConvolver final : public fftconvolver::TwoStageFFTConvolver
{
public:
    explicit MultithreadedConvolver (unsigned int fftType);
    ~MultithreadedConvolver() override;

    /** Starts or stops the thread, so not on the audio thread; that one may go on processing meanwhile. */
    void setUseBackgroundThread (bool shouldUse);

private:
    class BackgroundThread;
    enum class Job { none, pending, running };

    void startBackgroundProcessing() noexcept override;
    void waitForBackgroundProcessing() noexcept override;
    void runPendingJob() noexcept;

    std::atomic<Job> job { Job::none };
    std::atomic<bool> useBackgroundThread { false };
    std::unique_ptr<BackgroundThread> thread;
};
}
