#include "core/modulation/Modulation.h"
#include "core/controller/MainController.h"
#include "core/modulation/ModulatorChain.h"

namespace orva
{

Modulation::Modulation (Mode m) noexcept
    : mode (m), intensity (m == PitchMode ? 0.0f : 1.0f), bipolar (m != GainMode)
{
}

void Modulation::setIntensity (float newValue)
{
    intensity = newValue;
    getProcessor()->getMainController()->wakeVoices();
}

void Modulation::setBipolar (bool shouldBe)
{
    bipolar = shouldBe;
    getProcessor()->getMainController()->wakeVoices();
}

float Modulation::getContribution (float rawValue) const noexcept
{
    if (mode == GainMode)
        return rawValue * intensity + 1.0f - intensity;

    return (bipolar ? 2.0f * rawValue - 1.0f : rawValue) * intensity;
}

void Modulation::setPlotter (std::shared_ptr<PlotBuffer> newPlotter)
{
    if (newPlotter != nullptr)
    {
        newPlotter->mode = mode;

        auto* chain = dynamic_cast<ModulatorChain*> (getProcessor());

        if (chain == nullptr)
            chain = dynamic_cast<ModulatorChain*> (getProcessor()->getParentProcessor());

        if (chain != nullptr)
            newPlotter->valueToText = chain->valueToTextConverter;
    }

    plotted = newPlotter != nullptr;

    const juce::SpinLock::ScopedLockType lock (plotterLock);
    std::swap (plotter, newPlotter);
}

void Modulation::plot (const float* values, int numValues) noexcept
{
    const juce::SpinLock::ScopedTryLockType lock (plotterLock);

    if (lock.isLocked() && plotter != nullptr)
        plotter->push (values, numValues);
}

} // namespace orva
