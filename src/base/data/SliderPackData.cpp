#include "base/data/SliderPackData.h"
#include "base/checked/CheckedInput.h"
#include "base/data/FloatSanitizers.h"

namespace orva
{

SliderPackData::SliderPackData (juce::UndoManager* managerToUse, PooledUIUpdater* updater) : undoManager (managerToUse)
{
    masterReference.getSharedPointer (this);
    enablePooledUpdate (updater);
}

SliderPackData::~SliderPackData()
{
    masterReference.clear();
}

int SliderPackData::getNumSliders() const
{
    const Reading reading (lock);
    return (int) values.size();
}

void SliderPackData::setNumSliders (int numSliders)
{
    Values resized ((size_t) juce::jlimit (0, maxNumSliders, numSliders), defaultValue);

    {
        const Writing writing (lock);
        std::copy_n (values.begin(), juce::jmin (values.size(), resized.size()), resized.begin());
        values.swap (resized);
    }

    sendChangeMessage();
}

float SliderPackData::getValue (int index) const
{
    const Reading reading (lock);
    return juce::isPositiveAndBelow (index, (int) values.size()) ? values[(size_t) index] : 0.0f;
}

std::optional<SliderPackData::Slider> SliderPackData::tryGetSliderAt (double position) const
{
    const SpinReadWriteLock::ScopedTryReadLock reading (lock);

    if (! reading.isLocked())
        return {};

    const auto index = static_cast<int> (position * static_cast<double> (values.size()));
    return Slider { index, juce::isPositiveAndBelow (index, (int) values.size()) ? values[(size_t) index] : 0.0f };
}

void SliderPackData::setValue (int index, float value, juce::NotificationType notification, bool useUndoManager)
{
    if (! juce::isPositiveAndBelow (index, getNumSliders()))
        return;

    if (useUndoManager && undoManager != nullptr)
    {
        undoManager->perform (new SliderPackAction (this, index, getValue (index), value, notification));
        return;
    }

    {
        const Writing writing (lock);

        if (index < (int) values.size())
            values[(size_t) index] = value;
    }

    if (notification == juce::sendNotification)
        sendPooledChangeMessage();
}

void SliderPackData::setRange (double newMinimum, double newMaximum, double newStepSize)
{
    minimum = newMinimum;
    maximum = newMaximum;
    stepSize = newStepSize;
}

void SliderPackData::setDisplayedIndex (int index)
{
    if (displayedIndex.exchange (index) != index)
        sendPooledChangeMessage();
}

//==============================================================================
juce::String SliderPackData::toBase64() const
{
    const auto copy = [this]
    {
        Values copied ((size_t) getNumSliders());
        const Reading reading (lock);
        copied.resize (juce::jmin (copied.size(), values.size()));
        std::copy_n (values.begin(), copied.size(), copied.begin());
        return copied;
    }();

    return juce::MemoryBlock (copy.data(), copy.size() * sizeof (float)).toBase64Encoding();
}

void SliderPackData::fromBase64 (const juce::String& text)
{
    juce::MemoryBlock data;

    if (text.isEmpty() || ! checked::decodeBase64 (text, data))
        return;

    Values restored (data.getSize() / sizeof (float));
    data.copyTo (restored.data(), 0, restored.size() * sizeof (float));
    FloatSanitizers::sanitizeValues (restored.data(), (int) restored.size());

    {
        const Writing writing (lock);
        values.swap (restored);
    }

    sendChangeMessage();
}

//==============================================================================
SliderPackData::SliderPackAction::SliderPackAction (SliderPackData* d, int i, float oldV, float newV, juce::NotificationType n)
    : data (d), index (i), oldValue (oldV), newValue (newV), notification (n)
{
}

bool SliderPackData::SliderPackAction::perform() { return apply (newValue); }
bool SliderPackData::SliderPackAction::undo()    { return apply (oldValue); }

bool SliderPackData::SliderPackAction::apply (float value)
{
    if (data == nullptr)
        return false;

    data->setValue (index, value, notification, false);
    return true;
}

} // namespace orva
