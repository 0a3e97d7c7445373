#include "scripting/content/components/ScriptSliderPack.h"

#include "base/variables/SharedArray.h"
#include "core/controller/MainController.h"
#include "scripting/content/components/ModuleSearch.h"
#include "scripting/objects/ModulePointer.h"
#include "scripting/objects/ScriptSliderPackData.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

static const juce::Identifier dataAttribute ("data");

ScriptSliderPack::ScriptSliderPack (Content& c, const juce::Identifier& id, int x, int y)
    : ScriptComponent (c, id),
      ownData (std::make_unique<SliderPackData> (&c.getController()->getControlUndoManager(), &c.getController()->getUIUpdater()))
{
    constexpr juce::int64 transparent = 0, halfWhite = 0x77ffffff, paleWhite = 0x33ffffff;

    ownData->addEditListener (this);

    addProperties ({ { "sliderAmount", 16 },
                     { "stepSize", 0.01 },
                     { "flashActive", true },
                     { "showValueOverlay", true },
                     { "SliderPackIndex", 0 } });

    setDefaultBounds (x, y, 200, 100);
    setDefaults ({ { "bgColour", transparent }, { "itemColour", halfWhite }, { "itemColour2", halfWhite }, { "textColour", paleWhite } });
    ScriptSliderPack::deactivateDefaultProperties();

    for (int index : { int (Index::sliderAmount), int (PropertyIndex::min), int (PropertyIndex::max), int (Index::stepSize),
                       int (Index::flashActive), int (Index::showValueOverlay), int (PropertyIndex::processorId) })
        initPropertyFromStoredValue (index);

    addFunction ("setSliderAtIndex", api<&ScriptSliderPack::setSliderAtIndex>);
    addFunction ("getSliderValueAt", api<&ScriptSliderPack::getSliderValueAt>);
    addFunction ("setAllValues", api<&ScriptSliderPack::setAllValues>);
    addFunction ("getNumSliders", api<&ScriptSliderPack::getNumSliders>);
    addFunction ("referToData", api<&ScriptSliderPack::referToData>);
    addFunction ("setWidthArray", api<&ScriptSliderPack::setWidthArray>);
}

ScriptSliderPack::~ScriptSliderPack() = default;

void ScriptSliderPack::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::macroControl, PropertyIndex::parameterId, PropertyIndex::linkedTo, PropertyIndex::isMetaParameter,
                  PropertyIndex::isPluginParameter, PropertyIndex::pluginParameterName });
}

juce::StringArray ScriptSliderPack::getPropertyChoices (int index) const
{
    switch (index)
    {
        case Index::stepSize:               return { "0.01", "0.1", "1.0" };
        case PropertyIndex::processorId:    return ModuleSearch::getIds<SliderPackProcessor> (getContent());
        default:                            return ScriptComponent::getPropertyChoices (index);
    }
}

//==============================================================================
bool ScriptSliderPack::isConnected() const
{
    return connection.get()->data != nullptr;
}

std::shared_ptr<SliderPackData> ScriptSliderPack::getSliderPackData() const
{
    const auto current = connection.get();
    auto* connected = current->data.get();
    return { current, connected != nullptr ? connected : ownData.get() };
}

void ScriptSliderPack::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    switch (index)
    {
        case Index::sliderAmount:
        case Index::stepSize:
        case Index::flashActive:
        case Index::showValueOverlay:
        case PropertyIndex::min:
        case PropertyIndex::max:
            if (! changeOwnData (index, newValue))
                return;

            break;

        case PropertyIndex::defaultValue:
            ownData->setDefaultValue (static_cast<float> (toDouble (newValue)));       // of sliders that come later
            break;

        case PropertyIndex::parameterId:
            return;

        case PropertyIndex::processorId:
            connectToModule (newValue.toString(), getPropertyByIndex (Index::sliderPackIndex));
            break;

        case Index::sliderPackIndex:
            connectToModule (getPropertyByIndex (PropertyIndex::processorId).toString(), newValue);
            break;

        default:
            return ScriptComponent::applyProperty (index, newValue, notification);
    }

    setPropertyByIndex (index, newValue, notification);
}

bool ScriptSliderPack::changeOwnData (int index, const juce::var& newValue)
{
    if (isConnected())
        return false;

    // The properties may say that the minimum lies above the maximum, until both have been set.
    const auto get = [&] (int property) { return toDouble (property == index ? newValue : getPropertyByIndex (property)); };

    switch (index)
    {
        case Index::sliderAmount:       ownData->setNumSliders (toInt (newValue)); break;
        case Index::flashActive:        ownData->setFlashActive (newValue); break;
        case Index::showValueOverlay:   ownData->setShowValueOverlay (newValue); break;

        default:
            ownData->setRange (get (PropertyIndex::min), juce::jmax (get (PropertyIndex::min), get (PropertyIndex::max)), get (Index::stepSize));
            break;
    }

    return true;
}

void ScriptSliderPack::connectToModule (const juce::String& moduleId, int packIndex)
{
    ModuleSearch::connect<SliderPackProcessor> (getContent(), moduleId, connection, [&] (SliderPackProcessor* module)
    {
        connection.set ({ module != nullptr ? module->getSliderPackData (packIndex) : nullptr, dynamic_cast<Processor*> (module), nullptr });
        getSliderPackData()->addEditListener (this);

        if (! isConnected())
            reportObjectError ([&] { return "Slider Pack for " + moduleId + " with index " + juce::String (packIndex) + " wasn't found"; });
    });

    sendPropertyChange (PropertyIndex::processorId);        // editors look for the data again, also when the module is the same as before
}

void ScriptSliderPack::referToData (const juce::var& dataObject)
{
    if (auto* object = dynamic_cast<ScriptingObjects::ScriptSliderPackData*> (dataObject.getObject()))
    {
        connection.set ({ &object->getData(), nullptr, object });
        object->getData().addEditListener (this);
        sendPropertyChange (PropertyIndex::processorId);        // editors look for the data again
        object->getData().sendChangeMessage();
    }
    else
    {
        reportObjectError ([] { return "not a valid SliderPackData object"; });
    }
}

/** On the message thread, where controls die as well. It may have shown other data before. */
void ScriptSliderPack::sliderWasEdited (SliderPackData& data, int index)
{
    if (auto* owner = getContent().getOwner(); owner != nullptr && &data == getSliderPackData().get())
        owner->controlCallback (this, index);
}

//==============================================================================
juce::var ScriptSliderPack::getValue() const
{
    const auto data = getSliderPackData();
    juce::Array<juce::var> values;

    for (int i = 0; i < data->getNumSliders(); ++i)
        values.add (static_cast<double> (data->getValue (i)));

    return values;
}

void ScriptSliderPack::setValue (const juce::var& newValues)
{
    if (! newValues.isArray())
        return reportObjectError ([] { return "You must call setValue() with an array for Slider Packs"; });

    if (isOpenedWithModule())
        return;

    const auto values = SharedArray (newValues).copy();
    const auto data = getSliderPackData();
    isSetByScript = true;

    if (data->getNumSliders() != values.size())
        data->setNumSliders (values.size());

    for (int i = 0; i < values.size(); ++i)
        data->setValue (i, static_cast<float> (toDouble (values.getReference (i))), juce::dontSendNotification);

    data->sendPooledChangeMessage();
    sendUpdate();
}

void ScriptSliderPack::resetValueToDefault()
{
    setAllValues (static_cast<float> (toDouble (getPropertyByIndex (PropertyIndex::defaultValue))));
}

juce::ValueTree ScriptSliderPack::exportAsValueTree() const
{
    auto tree = ScriptComponent::exportAsValueTree();
    tree.setProperty (dataAttribute, getSliderPackData()->toBase64(), nullptr);
    return tree;
}

/** The state has the module's own values. Those of the control may be from another module, which it has shown when they were saved. */
bool ScriptSliderPack::isOpenedWithModule() const
{
    const auto current = connection.get();
    return current->module != nullptr && ApiHelpers::isOpeningStateOf (*current->module);
}

void ScriptSliderPack::restoreFromValueTree (const juce::ValueTree& tree)
{
    if (! isOpenedWithModule())
        getSliderPackData()->fromBase64 (tree[dataAttribute].toString());
}

//==============================================================================
void ScriptSliderPack::setSliderAtIndex (int index, float newValue)
{
    if (isOpenedWithModule())
        return;

    const auto data = getSliderPackData();
    script::checkRange (index, 0, data->getNumSliders() - 1);
    isSetByScript = true;
    data->setValue (index, newValue, juce::sendNotification);
}

double ScriptSliderPack::getSliderValueAt (int index)
{
    const auto data = getSliderPackData();
    script::checkRange (index, 0, data->getNumSliders() - 1);
    data->setDisplayedIndex (index);
    return data->getValue (index);
}

void ScriptSliderPack::setAllValues (float newValue)
{
    if (isOpenedWithModule())
        return;

    const auto data = getSliderPackData();
    isSetByScript = true;

    for (int i = 0; i < data->getNumSliders(); ++i)
        data->setValue (i, newValue, juce::dontSendNotification);

    data->sendPooledChangeMessage();
}

int ScriptSliderPack::getNumSliders() const     { return getSliderPackData()->getNumSliders(); }

void ScriptSliderPack::setWidthArray (const juce::var& newWidths)
{
    if (! newWidths.isArray() || SharedArray (newWidths).size() != getNumSliders() + 1)
        reportObjectError ([] { return "Width array length must be numSliders + 1"; });

    if (! newWidths.isArray())
        return;

    widths.set (SharedArray (newWidths).copy());
    sendChangeMessage();
}

} // namespace orva::ScriptingApi
