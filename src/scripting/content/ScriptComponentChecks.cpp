#include "base/text/SimilarNames.h"
#include "core/controller/MainController.h"
#include "scripting/content/components/ScriptPanel.h"
#include "scripting/content/components/ScriptSlider.h"
#include "scripting/graphics/ApiHelpers.h"

// Controls take whatever a script sets. Here that is judged, for the programs in which instruments are made.

namespace orva::ScriptingApi
{

/** Complains of a value that can't be meant. The control has taken it already. */
void ScriptComponent::checkProperty (int index, const juce::var& value) const
{
    const auto id = properties.getId (index).toString(), text = value.toString();
    const auto defaultValue = properties.getDefault (index);

    if (text.trim().isEmpty() || text == defaultValue.toString())
        return;

    if (defaultValue.isInt64())     // a colour
    {
        ApiHelpers::colourFromVar (value);
    }
    else if (id == "fontName" || id == "Font")
    {
        getController()->getFontFromString (text, 14.0f);
    }
    else if (const auto names = getAllowedTexts (index); ! names.isEmpty())
    {
        if (! names.contains (text))
            reportObjectError ([&] { return "There is no " + id + " " + text.quoted() + suggestName (text, names); });
    }
    else if (index == PropertyIndex::parameterId && getConnectedProcessor() == nullptr)
    {
        reportObjectError ([] { return "parameterId means nothing before the processorId is set"; });
    }
    else if (ApiHelpers::checkKind (id, value, defaultValue) && ! value.isString())
    {
        checkNumber (index, toDouble (value));
    }
}

void ScriptComponent::checkNumber (int index, double number) const
{
    const auto id = properties.getId (index).toString();

    if (const auto present = toDouble (getPropertyByIndex (index)); ! juce::approximatelyEqual (static_cast<float> (number), static_cast<float> (present)))
        reportObjectError ([&] { return id + " can't be " + juce::String (number) + " now, and is " + juce::String (present); });

    if ((index == PropertyIndex::min || index == PropertyIndex::max) && std::abs (number) > ScriptSlider::largestValue && getObjectName() == ScriptSlider::getClassType())
        reportObjectError ([] { return "A knob is locked when its range goes beyond " + juce::String (ScriptSlider::largestValue); });
}

juce::StringArray ScriptComponent::getAllowedTexts (int index) const
{
    const auto choices = getPropertyChoices (index);
    const auto areSuggestions = choices.contains ("Load new File") || choices[0].containsOnly ("0123456789.");
    return areSuggestions || index == PropertyIndex::linkedTo || index == PropertyIndex::parentComponent ? juce::StringArray() : choices;
}

/** For knob["mode"] = "Decibel", which keeps the name and does nothing with it. */
void ScriptComponent::checkAssignment (int index) const
{
    static const juce::StringArray needSet
    {
        "macroControl", "linkedTo", "parentComponent", "processorId", "parameterId", "mode", "style", "middlePosition", "filmstripImage", "fileName",
        "sliderAmount", "flashActive", "showValueOverlay", "SliderPackIndex", "tableIndex", "sampleIndex", "ContentType", "Font", "FontSize", "Data"
    };

    if (const auto id = properties.getId (index).toString(); needSet.contains (id))
        reportObjectError ([&] { return "An assignment only keeps " + id + ": use set (" + id.quoted() + ", ...)"; });
}

void ScriptComponent::checkValue (const juce::var& value) const
{
    const auto isText = value.isString(), isNumber = ! isText && ! value.isObject() && ! value.isArray();

    if (isNumber && getValue().isString())
        reportObjectError ([&] { return "The value is a text, and not " + value.toString(); });

    // A panel keeps whatever it gets.
    if (isText && properties.isActive (PropertyIndex::defaultValue) && getObjectName() != ScriptPanel::getClassType())
        reportObjectError ([&] { return "The value is a number, and not " + value.toString().quoted(); });

    if (isNumber && getObjectName() == ScriptSlider::getClassType())
    {
        const auto minimum = toDouble (getPropertyByIndex (PropertyIndex::min)), maximum = toDouble (getPropertyByIndex (PropertyIndex::max));
        const auto number = toDouble (value), rounding = 0.001 * (maximum - minimum);

        if (number < minimum - rounding || number > maximum + rounding)
            reportObjectError ([&] { return "The value is from " + juce::String (minimum) + " to " + juce::String (maximum) + ", and not " + value.toString(); });
    }
}

} // namespace orva::ScriptingApi
