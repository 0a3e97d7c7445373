#include "scripting/content/components/ScriptSlider.h"

#include "base/data/FloatSanitizers.h"
#include "base/text/SimilarNames.h"
#include "core/tree/AttributesInAnyOrder.h"
#include "scripting/content/components/PropertyChoices.h"

namespace orva::ScriptingApi
{

namespace
{
    const juce::Identifier rangeMin ("rangeMin"), rangeMax ("rangeMax"), isBeyondRange ("isBeyondRange");

    const juce::StringArray& getStyleNames()
    {
        static const juce::StringArray names { "Knob", "Horizontal", "Vertical", "Range" };
        return names;
    }

    constexpr double noMiddle = -1.0;

    /** Stored interfaces keep numbers in single precision. */
    bool isSame (double a, double b)    { return juce::approximatelyEqual (static_cast<float> (a), static_cast<float> (b)); }
}

ScriptSlider::ScriptSlider (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id), image (c)
{
    addProperties ({ { "mode", "Linear" },
                     { "style", "Knob" },
                     { "stepSize", 0.01 },
                     { "middlePosition", -1.0 },
                     { "suffix", "" },
                     { "filmstripImage", defaultSkin },
                     { "numStrips", 0 },
                     { "isVertical", true },
                     { "scaleFactor", 1.0 },
                     { "mouseSensitivity", 1.0 },
                     { "dragDirection", "Diagonal" },
                     { "showValuePopup", "No" },
                     { "showTextBox", true } });

    setDefaultBounds (x, y, 128, 48);
    setDefaults ({ { "min", 0.0 }, { "max", 1.0 }, { "defaultValue", 0.0 } });
    priorityProperties = { Index::mode };

    mode = static_cast<SliderMode> (juce::jmax (0, getSliderModeNames().indexOf (getPropertyByIndex (Index::mode).toString())));

    for (auto index : { int (Index::style), int (Index::middlePosition), int (Index::stepSize), int (PropertyIndex::min),
                        int (PropertyIndex::max), int (Index::suffix), int (Index::filmstripImage), int (PropertyIndex::linkedTo) })
        initPropertyFromStoredValue (index);

    addFunction ("setMidPoint", api<&ScriptSlider::setMidPoint>);
    addFunction ("setRange", api<&ScriptSlider::setRange>);
    addFunction ("setMode", api<&ScriptSlider::setMode>);
    addFunction ("setStyle", api<&ScriptSlider::setStyle>);
    addFunction ("setMinValue", api<&ScriptSlider::setMinValue>);
    addFunction ("setMaxValue", api<&ScriptSlider::setMaxValue>);
    addFunction ("getMinValue", api<&ScriptSlider::getMinValue>);
    addFunction ("getMaxValue", api<&ScriptSlider::getMaxValue>);
    addFunction ("contains", api<&ScriptSlider::contains>);
}

void ScriptSlider::deactivateDefaultProperties()
{
    activate ({ PropertyIndex::isPluginParameter });
}

juce::StringArray ScriptSlider::getPropertyChoices (int index) const
{
    switch (index)
    {
        case Index::mode:               return getSliderModeNames();
        case Index::style:              return getStyleNames();
        case Index::stepSize:           return { "0.01", "0.1", "1.0" };
        case Index::filmstripImage:     return PropertyChoices::getImages (*getController(), { "Load new File", defaultSkin });
        case Index::dragDirection:      return { "Diagonal", "Vertical", "Horizontal" };
        case Index::showValuePopup:     return { "No", "Above", "Below", "Left", "Right" };
        default:                        return ScriptComponent::getPropertyChoices (index);
    }
}

std::vector<ScriptComponent::LinkOverride> ScriptSlider::getLinkOverrides() const
{
    auto overrides = ScriptComponent::getLinkOverrides();

    for (int index : { Index::mode, Index::middlePosition, Index::stepSize, Index::suffix })
        overrides.push_back ({ index, juce::var::undefined() });

    overrides.push_back ({ PropertyIndex::defaultValue, juce::var::undefined() });
    return overrides;
}

void ScriptSlider::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    switch (index)
    {
        case Index::mode:               return setMode (newValue.toString());
        case Index::style:              return setStyle (newValue.toString());
        case Index::middlePosition:     return setMidPoint (toDouble (newValue));

        case PropertyIndex::defaultValue:
        {
            const auto minimum = getNumber (PropertyIndex::min), maximum = juce::jmax (minimum, getNumber (PropertyIndex::max));
            const auto limited = static_cast<float> (juce::jlimit (minimum, maximum, toDouble (newValue)));
            return setPropertyByIndex (index, static_cast<double> (FloatSanitizers::sanitizeValue (limited)), notification);
        }

        case Index::filmstripImage:
        {
            const auto name = newValue.toString();
            const bool hasImage = name.isNotEmpty() && name != defaultSkin;
            image.load (hasImage ? name : juce::String());
            return setPropertyByIndex (index, hasImage ? name : defaultSkin, notification);
        }

        default:
            return ScriptComponent::applyProperty (index, newValue, notification);
    }
}

//==============================================================================
bool ScriptSlider::hasRangeOf (const juce::NormalisableRange<double>& range) const
{
    const auto middle = getNumber (Index::middlePosition);

    return isSame (getNumber (PropertyIndex::min), range.start) && isSame (getNumber (PropertyIndex::max), range.end)
        && isSame (getNumber (Index::stepSize), range.interval)
        && (isSame (middle, -1.0) || isSame (middle, range.convertFrom0to1 (0.5)));
}

/** Tells widgets even if the property has that name already: what a script assigns, as in slider["style"] = "Range", stays a mere name. */
template <typename Choice>
void ScriptSlider::follow (Relaxed<Choice>& present, Choice next, int propertyIndex)
{
    if (present == next)
        return;

    present = next;
    sendPropertyChange (propertyIndex);
}

void ScriptSlider::setMode (const juce::String& modeName)
{
    const auto newIndex = getSliderModeNames().indexOf (modeName);

    if (newIndex < 0)
    {
        reportObjectError ([&] { return "There is no mode " + modeName.quoted() + ", but " + getSliderModeNames().joinIntoString (", "); });
        follow (mode, SliderMode::Linear, Index::mode);
        return;
    }

    const auto oldIndex = getSliderModeNames().indexOf (getPropertyByIndex (Index::mode).toString());
    const auto oldRange = getSliderRange (oldIndex >= 0 ? static_cast<SliderMode> (oldIndex) : SliderMode::numModes);

    follow (mode, static_cast<SliderMode> (newIndex), Index::mode);
    setPropertyByIndex (Index::mode, modeName, juce::sendNotification);

    if (! hasRangeOf (oldRange))
        return;

    const auto range = getSliderRange (mode);
    setRange (range.start, range.end, range.interval);
    setPropertyByIndex (Index::suffix, getSliderSuffix (mode, static_cast<float> (toDouble (getValue()))), juce::sendNotification);
    storeMidPoint (range.convertFrom0to1 (0.5));
    isMiddleChosen = false;
}

void ScriptSlider::setStyle (const juce::String& styleName)
{
    if (const auto index = getStyleNames().indexOf (styleName); index >= 0)
        follow (style, static_cast<Style> (index), Index::style);
    else
        reportObjectError ([&] { return "There is no style " + styleName.quoted() + suggestName (styleName, getStyleNames()); });

    setPropertyByIndex (Index::style, styleName, juce::sendNotification);
}

void ScriptSlider::setRange (double minimum, double maximum, double stepSize)
{
    if (! (minimum < maximum && stepSize > 0.0))
        reportObjectError ([] { return "A range goes upwards, in steps above 0. Without one the control is locked"; });

    setPropertyByIndex (PropertyIndex::min, minimum, juce::sendNotification);
    setPropertyByIndex (PropertyIndex::max, maximum, juce::sendNotification);
    setPropertyByIndex (Index::stepSize, stepSize, juce::sendNotification);
}

void ScriptSlider::setMidPoint (double newMiddle)
{
    isMiddleChosen = getNumber (PropertyIndex::min) < newMiddle && newMiddle < getNumber (PropertyIndex::max);
    storeMidPoint (newMiddle);
}

/** A middle that is stored already stays, though the range may have moved away from it: else restored properties would differ from saved ones. */
void ScriptSlider::storeMidPoint (double newMiddle)
{
    if (isSame (newMiddle, getNumber (Index::middlePosition)))
        return;

    const auto minimum = getNumber (PropertyIndex::min), maximum = juce::jmax (minimum, getNumber (PropertyIndex::max));
    const bool isEven = juce::approximatelyEqual (newMiddle, noMiddle), isInside = minimum < newMiddle && newMiddle < maximum;

    setPropertyByIndex (Index::middlePosition, isEven || isInside ? newMiddle : minimum + (maximum - minimum) * 0.5, juce::sendNotification);
}

//==============================================================================
juce::ReferenceCountedObjectPtr<ScriptSlider> ScriptSlider::getLinkedSlider() const
{
    return dynamic_cast<ScriptSlider*> (getLinkedComponent().get());
}

SliderMode ScriptSlider::getMode() const
{
    const auto linked = getLinkedSlider();
    return linked != nullptr ? linked->getMode() : mode.get();
}

juce::NormalisableRange<double> ScriptSlider::getTravel() const
{
    if (const auto linked = getLinkedSlider())
        return linked->getTravel();

    auto travel = getRange (getNumber (Index::stepSize));
    const auto middle = getNumber (Index::middlePosition);
    const auto isModeEven = getSliderRange (mode).skew == 1.0;

    if (middle != noMiddle && (isMiddleChosen || ! isModeEven))
        setSliderCentre (travel, middle);

    return travel;
}

juce::String ScriptSlider::getSuffix() const
{
    if (const auto linked = getLinkedSlider())
        return linked->getSuffix();

    if (mode == SliderMode::Pan)
        return {};

    const auto unit = getSliderSuffix (mode, 0.0f);
    const auto isFixed = mode == SliderMode::Frequency || mode == SliderMode::TempoSync || mode == SliderMode::NormalizedPercentage;
    return ! isFixed && (unit.isEmpty() || getProperties().isScripted (Index::suffix)) ? getPropertyByIndex (Index::suffix).toString() : unit;
}

/** Modes without a middle ignore its position. */
bool ScriptSlider::hasMiddle() const
{
    if (const auto linked = getLinkedSlider())
        return linked->hasMiddle();

    const auto middle = getNumber (Index::middlePosition);
    const auto travel = getTravel();
    const auto isThere = travel.interval > 0.0 && travel.start < travel.end && ((travel.start < middle && middle < travel.end) || (middle != noMiddle && ! isMiddleChosen));

    if (! isThere)
        reportObjectError ([] { return "Only a knob with a middle has normalized values: call setMidPoint() first"; });

    return isThere;
}

void ScriptSlider::setValueNormalized (double normalizedValue)
{
    script::checkRange (normalizedValue, 0, 1);

    if (hasMiddle())
        setValue (getTravel().convertFrom0to1 (juce::jlimit (0.0, 1.0, normalizedValue)));
}

double ScriptSlider::getValueNormalized() const
{
    const auto travel = getTravel();
    return hasMiddle() ? travel.convertTo0to1 (juce::jlimit (travel.start, travel.end, toDouble (getValue()))) : 0.0;
}

void ScriptSlider::resetValueToDefault()
{
    setValue (static_cast<double> (static_cast<float> (getNumber (PropertyIndex::defaultValue))));
}

//==============================================================================
bool ScriptSlider::isRange (const char* askingFunction) const
{
    if (style == Style::Range)
        return true;

    reportObjectError ([&] { return juce::String (askingFunction) + "() can only be called on sliders in 'Range' mode."; });
    return false;
}

/** A linked slider has those of the other one. */
void ScriptSlider::setEnd (Relaxed<double> ScriptSlider::* end, double newValue)
{
    if (const auto linked = getLinkedSlider())
        return linked->setEnd (end, newValue);

    this->*end = newValue;
    sendToFollowers (getValue());
    sendUpdate();
}

double ScriptSlider::getEnd (Relaxed<double> ScriptSlider::* end) const
{
    const auto linked = getLinkedSlider();
    return linked != nullptr ? linked->getEnd (end) : (this->*end).get();
}

void ScriptSlider::setMinValue (double newMinimum)      { if (isRange ("setMinValue")) setEnd (&ScriptSlider::lowerValue, newMinimum); }
void ScriptSlider::setMaxValue (double newMaximum)      { if (isRange ("setMaxValue")) setEnd (&ScriptSlider::upperValue, newMaximum); }
double ScriptSlider::getMinValue() const                { return isRange ("getMinValue") ? getEnd (&ScriptSlider::lowerValue) : 0.0; }
double ScriptSlider::getMaxValue() const                { return isRange ("getMaxValue") ? getEnd (&ScriptSlider::upperValue) : 1.0; }
bool ScriptSlider::contains (double v) const            { return isRange ("contains") && getMinValue() <= v && v <= getMaxValue(); }

juce::ValueTree ScriptSlider::exportAsValueTree() const
{
    auto tree = ScriptComponent::exportAsValueTree();

    if (getPropertyByIndex (Index::style).toString() == "Range")
    {
        tree.setProperty (rangeMin, lowerValue.get(), nullptr);
        tree.setProperty (rangeMax, upperValue.get(), nullptr);
    }

    // Another control may have made the range narrower since: the value is heard all the same. But while the script starts, or a state is opened,
    // nobody has heard it yet.
    const auto present = toDouble (getValue());
    const auto isHeard = std::isfinite (present) && getContent().isInitialised() && AttributesInAnyOrder::getCurrent() == nullptr;

    if (present == valueBeyondRange || (isHeard && limitToRange (present) != present))
        tree.setProperty (isBeyondRange, true, nullptr);

    return tree;
}

void ScriptSlider::restoreFromValueTree (const juce::ValueTree& tree)
{
    ScriptComponent::restoreFromValueTree (tree);
    lowerValue = toDouble (tree.getProperty (rangeMin, 0.0));
    upperValue = toDouble (tree.getProperty (rangeMax, 1.0));
    valueBeyondRange = tree[isBeyondRange] ? toDouble (getValue()) : std::numeric_limits<double>::quiet_NaN();
}

double ScriptSlider::limitToRange (double v) const
{
    const auto minimum = getNumber (PropertyIndex::min), maximum = juce::jmax (minimum, getNumber (PropertyIndex::max));
    return juce::jlimit (minimum, maximum, v);
}

/** Values of another version, or edited by hand: a volume of 50 would do harm. */
bool ScriptSlider::limitValueToRange()
{
    const auto present = toDouble (getValue()), limited = limitToRange (present);

    if (limited == present || present == valueBeyondRange)
        return false;

    setValue (limited);
    return true;
}

} // namespace orva::ScriptingApi
