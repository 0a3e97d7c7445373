#include "ui/wrappers/SliderPackWrapper.h"

#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

SliderPackWrapper::SliderPackWrapper (ScriptContentComponent& content, Control& c, int controlIndex)
    : ScriptCreatedComponentWrapper (content, c, controlIndex), control (c), shownData (c.getSliderPackData()),
      pack (makeComponent<SliderPack> (shownData.get()))
{
    pack.setSliderWidths (control.getWidthArray());
    initAllProperties();
}

void SliderPackWrapper::updateComponent (int propertyIndex, const juce::var&)
{
    switch (propertyIndex)
    {
        case PropertyIndex::defaultValue:
        case Index::flashActive:
        case Index::showValueOverlay:       return updateBehaviour();
        case PropertyIndex::min:
        case PropertyIndex::max:
        case Index::stepSize:               return pack.updateSliders();

        case PropertyIndex::processorId:
        case Index::sliderPackIndex:        return updateValue ({});

        default:                            return;
    }
}

/** The sliders of a module return to what they begin with, unless the script says otherwise. */
void SliderPackWrapper::updateBehaviour()
{
    const auto& properties = control.getProperties();
    const auto value = getProperty (PropertyIndex::defaultValue);
    const auto isChosen = properties.isScripted (PropertyIndex::defaultValue) || value != properties.getDefault (PropertyIndex::defaultValue);

    pack.setDefaultValue (isChosen || ! control.isConnected() ? toDouble (value) : shownData->getDefaultValue());
    shownData->setFlashActive (getProperty (Index::flashActive));
    shownData->setShowValueOverlay (getProperty (Index::showValueOverlay));
}

void SliderPackWrapper::updateColours()
{
    pack.setColour (juce::Slider::backgroundColourId, getColour (PropertyIndex::bgColour));
    pack.setColour (juce::Slider::thumbColourId, getColour (PropertyIndex::itemColour));
    pack.setColour (juce::Slider::textBoxOutlineColourId, getColour (PropertyIndex::itemColour2));
    pack.setColour (juce::Slider::trackColourId, getColour (PropertyIndex::textColour));
    pack.updateSliders();
}

void SliderPackWrapper::updateValue (const juce::var&)
{
    const auto newData = control.getSliderPackData();
    pack.setData (*newData);
    shownData = newData;
    updateBehaviour();
    pack.setSliderWidths (control.getWidthArray());
}

} // namespace orva
