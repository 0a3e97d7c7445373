#include "modules/modulators/SmoothedInputModulator.h"

namespace orva
{

SmoothedInputModulator::SmoothedInputModulator (MainController* controller, const juce::String& id, Mode m, const char* tableName, float firstInput)
    : Modulation (m), TimeVariantModulator (controller, id, m), LookupTableProcessor (controller, { tableName }), inputValue (firstInput)
{
}

void SmoothedInputModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    TimeVariantModulator::restoreFromValueTree (tree);
    startsAnew = true;
}

void SmoothedInputModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    TimeVariantModulator::prepareToPlay (newSampleRate, samplesPerBlock);
    smoother.prepare (getControlRate());
    startsAnew = true;
}

void SmoothedInputModulator::calculateBlock (int startValue, int numValues)
{
    const auto target = getTarget();

    if (startsAnew.exchange (false))
        smoother.reset (target);

    smoother.setTime (smoothTime);
    smoother.fill (getCalculatedValues() + startValue, numValues, target);

    if (const float input = inputValue; useTable && input != shownInput)
    {
        shownInput = input;
        sendTableIndexChangeMessage (false, getTable (0), input);
    }
}

} // namespace orva
