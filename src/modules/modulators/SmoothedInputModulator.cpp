#include "modules/modulators/SmoothedInputModulator.h"

namespace orva
{

SmoothedInputModulator::SmoothedInputModulator (MainController* controller, const juce::String& id, Mode m, const char* tableName, float initialValue)
    : Modulation (m), TimeVariantModulator (controller, id, m), LookupTableProcessor (controller), targetValue (initialValue), tableId (tableName)
{
    smoother.reset (targetValue);
}

juce::ValueTree SmoothedInputModulator::exportAsValueTree() const
{
    auto tree = TimeVariantModulator::exportAsValueTree();

    if (useTable)
        tree.setProperty (tableId, getTable (0)->exportData(), nullptr);

    return tree;
}

void SmoothedInputModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    TimeVariantModulator::restoreFromValueTree (tree);

    if (useTable)
        getTable (0)->restoreData (tree[tableId]);
}

void SmoothedInputModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    TimeVariantModulator::prepareToPlay (newSampleRate, samplesPerBlock);
    smoother.prepare (getControlRate());
}

void SmoothedInputModulator::calculateBlock (int startValue, int numValues)
{
    smoother.setTime (smoothTime);
    smoother.fill (getCalculatedValues() + startValue, numValues, targetValue);
}

void SmoothedInputModulator::showInput (float input)
{
    if (useTable && input != shownInput)
    {
        shownInput = input;
        sendTableIndexChangeMessage (false, getTable (0), input);
    }
}

} // namespace orva
