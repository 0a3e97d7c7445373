#include "plugin/ScriptedControlAudioParameter.h"

#include "base/text/TypedNumber.h"
#include "base/variables/VarBits.h"
#include "core/controller/MainController.h"
#include "core/controller/TempoSyncTable.h"
#include "core/factory/ValueText.h"
#include "scripting/content/Content.h"
#include "scripting/content/components/ScriptComboBox.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva
{

using ScriptingApi::ScriptComponent;
namespace PropertyIndex = ScriptingApi::PropertyIndex;

static juce::var getProperty (const ScriptComponent& control, const char* name)
{
    return control.getPropertyByIndex (control.getProperties().indexOf (juce::StringRef (name)));
}

static juce::String getHostName (const ScriptComponent& control)
{
    const auto name = control.getPropertyByIndex (PropertyIndex::pluginParameterName).toString();
    return name.isNotEmpty() ? name : control.getName().toString();
}

std::unique_ptr<ScriptedControlAudioParameter> ScriptedControlAudioParameter::create (JavascriptMidiProcessor& owner, const ScriptComponent& control)
{
    if (! control.getPropertyByIndex (PropertyIndex::isPluginParameter) || ! control.isAutomatable())
        return nullptr;

    return std::unique_ptr<ScriptedControlAudioParameter> (new ScriptedControlAudioParameter (owner, control));
}

ScriptedControlAudioParameter::ScriptedControlAudioParameter (JavascriptMidiProcessor& owner, const ScriptComponent& control)
    : AudioProcessorParameterWithID (juce::ParameterID (control.getName().toString(), 1), getHostName (control)),
      module (&owner), script (owner), controlId (control.getName()), type (findType (control)), firstRange (getRangeOf (control)),
      isMeta (control.getPropertyByIndex (PropertyIndex::isMetaParameter) || (type == Type::button && toDouble (getProperty (control, "radioGroup")) != 0.0))
{
    knownPosition = getDefaultValue();
}

bool ScriptedControlAudioParameter::isFor (const ScriptComponent& control) const noexcept
{
    return controlId == control.getName() && &control.getContent() == script.getScriptingContent();
}

ScriptedControlAudioParameter::Type ScriptedControlAudioParameter::findType (const ScriptComponent& control)
{
    static constexpr std::pair<const char*, Type> types[] =
    {
        { "ScriptSlider", Type::slider }, { "ScriptButton", Type::button }, { "ScriptComboBox", Type::comboBox }, { "ScriptPanel", Type::panel }
    };

    for (auto& [name, t] : types)
        if (control.getObjectName().toString() == name)
            return t;

    return Type::other;
}

ScriptedControlAudioParameter::Range ScriptedControlAudioParameter::getRangeOf (const ScriptComponent& control) const
{
    const auto travel = control.getTravel();
    Range range;                // whose constructors want one that goes upwards
    range.start = static_cast<float> (travel.start);
    range.end = static_cast<float> (travel.end);
    range.interval = static_cast<float> (type == Type::panel ? juce::jmax (0.001, travel.interval) : travel.interval);
    range.skew = static_cast<float> (travel.skew);
    return range;
}

ScriptedControlAudioParameter::Range ScriptedControlAudioParameter::getRange() const
{
    const auto control = findControl();
    return control == nullptr || isDiscrete() || keepsFirstRange ? firstRange : getRangeOf (*control);
}

//==============================================================================
int ScriptedControlAudioParameter::getControlIndex() const
{
    const auto* content = module != nullptr ? script.getScriptingContent() : nullptr;
    return content != nullptr ? content->getComponents().indexOf (controlId) : -1;
}

template <typename ControlType>
juce::ReferenceCountedObjectPtr<ControlType> ScriptedControlAudioParameter::findControl() const
{
    const auto index = getControlIndex();
    return index >= 0 ? dynamic_cast<ControlType*> (script.getScriptingContent()->getComponent (index).get()) : nullptr;
}

using Range = juce::NormalisableRange<float>;

static bool isEmpty (const Range& range)                        { return range.start >= range.end; }
static float toPosition (const Range& range, float value)       { return isEmpty (range) ? 0.0f : range.convertTo0to1 (juce::jlimit (range.start, range.end, value)); }
static float toValue (const Range& range, float position)       { return isEmpty (range) ? range.start : range.snapToLegalValue (range.convertFrom0to1 (position)); }

/** Where the control stands. */
float ScriptedControlAudioParameter::getPosition() const
{
    const auto index = getControlIndex();
    return index >= 0 ? toPosition (getRange(), script.getControlValue (index)) : 0.0f;
}

/** Which of the returningValues the host may be setting on this thread. */
static size_t findWay()      { return juce::MessageManager::existsAndIsCurrentThread() ? 1 : 0; }

float ScriptedControlAudioParameter::getValue() const
{
    const auto range = getRange();
    const auto position = hasHostValue() ? toPosition (range, toValue (range, hostPosition)) : getPosition();

    // JUCE's wrapper keeps a value to itself that equals this one, but whatever comes back has to be seen.
    return returningValues[findWay()].isLastExpected() ? std::nextafter (position, position < 0.5f ? 1.0f : 0.0f) : position;
}

float ScriptedControlAudioParameter::getDefaultValue() const
{
    const auto index = getControlIndex();
    return index >= 0 ? toPosition (getRange(), script.getControlDefaultValue (index)) : 0.0f;
}

void ScriptedControlAudioParameter::setValue (float newValue)
{
    using Origin = ReturningValues::Origin;

    const auto range = getRange();

    // JUCE's wrapper sets what it is being told.
    if (module == nullptr || isEmpty (range) || tellingThread == juce::Thread::getCurrentThreadId())
        return;

    auto& returning = returningValues[findWay()];
    const auto position = juce::jlimit (0.0f, 1.0f, newValue);
    const auto isThere = [&, snapped = toPosition (range, toValue (range, position))] { return isSamePosition (position, getPosition()) || isSamePosition (snapped, getPosition()); };
    const auto origin = module->getMainController()->getKillStateHandler().isAudioRunning() ? returning.findOrigin (position) : Origin::host;

    // While older values come back, the host may want them. The last one shows that it has that.
    if (origin != Origin::told || returning.isLast (position))
        knownPosition = position;

    // Unless the audio thread is about to set another value that the host wanted before.
    if (! hasHostValue() && isThere())
        return;

    if (origin == Origin::told)
    {
        if (doubt != nullptr)
            isWanted = false;

        return;
    }

    if (origin == Origin::host)
        isUntold = false;

    hostPosition = position;
    doubt = origin == Origin::unclear ? &returning : nullptr;
    isWanted = true;

    if (mayApplyNow())
    {
        applyHostValue();
        wasApplied = false;     // that is for blocks
    }
}

bool ScriptedControlAudioParameter::mayApplyNow() const
{
    return juce::MessageManager::existsAndIsLockedByCurrentThread() || ! module->getMainController()->getKillStateHandler().isAudioRunning();
}

void ScriptedControlAudioParameter::applyHostValue()
{
    // A doubtful value is only handed back if a newer one follows. Else it is automation.
    if (const auto* returning = doubt.load(); ! hasHostValue() || (returning != nullptr && (isUntold || returning->isLastExpected())))
        return;

    const auto index = getControlIndex();

    // While the script is compiled the value waits, or its callback would be lost.
    if (index < 0 || ! script.isReadyForAudio())
        return;

    ++numApplying;

    // Only one thread runs the callback.
    if (isWanted.exchange (false))
        apply (index);

    --numApplying;
}

void ScriptedControlAudioParameter::waitUntilApplied() const
{
    for (int milliseconds = 0; milliseconds < 100 && numApplying != 0 && ! isBeingApplied(); ++milliseconds)
        juce::Thread::sleep (1);
}

void ScriptedControlAudioParameter::apply (int index)
{
    applyingThread = juce::Thread::getCurrentThreadId();
    appliedValue = toValue (getRange(), hostPosition);
    script.setControlValue (index, appliedValue.load());
    script.sendChangeMessage();
    applyingThread = nullptr;
    wasApplied = true;
}

void ScriptedControlAudioParameter::applyAgain()
{
    if (! wasApplied.exchange (false) || hasHostValue())
        return;

    if (const auto index = getControlIndex(); index >= 0 && script.getControlValue (index) == appliedValue && toValue (getRange(), hostPosition) != appliedValue)
        apply (index);
}

void ScriptedControlAudioParameter::sendToHost()
{
    if (! isUntold.exchange (false) || (hasHostValue() && doubt == nullptr))
        return;

    const auto position = getPosition();

    if (isSamePosition (position, knownPosition))
        return;

    for (auto& way : returningValues)
        way.add (position);

    knownPosition = position;       // later than above: the value before may be coming back right now

    tellingThread = juce::Thread::getCurrentThreadId();
    sendValueChangedMessageToListeners (position);
    tellingThread = nullptr;
}

void ScriptedControlAudioParameter::beginBlock (bool countsAsTime)
{
    if (countsAsTime)
        for (auto& way : returningValues)
            way.countTime();

    if (isLeftToBlock.exchange (false))
        sendToHost();

    applyHostValue();
}

//==============================================================================
/** Of sliders. */
SliderMode ScriptedControlAudioParameter::getMode() const
{
    const auto slider = findControl<ScriptingApi::ScriptSlider>();
    return slider != nullptr ? slider->getMode() : SliderMode::Linear;
}

/** Shares of 1 are written as percentages. */
static float getTextFactor (SliderMode mode)        { return mode == SliderMode::NormalizedPercentage ? 100.0f : 1.0f; }

juce::String ScriptedControlAudioParameter::getLabel() const
{
    const auto slider = findControl<ScriptingApi::ScriptSlider>();
    return slider != nullptr ? slider->getSuffix().trim() : juce::String();      // hosts put a blank before it
}

juce::StringArray ScriptedControlAudioParameter::getItems() const
{
    const auto menu = findControl<ScriptingApi::ScriptComboBox>();
    return menu != nullptr ? menu->getItemList() : juce::StringArray();
}

int ScriptedControlAudioParameter::getNumSteps() const
{
    const auto range = getRange();

    switch (type)
    {
        case Type::button:      return 2;
        case Type::comboBox:    return juce::roundToInt (range.end);
        case Type::slider:
        case Type::panel:       return range.interval > 0.0f ? static_cast<int> (juce::jmax (0.0f, range.end - range.start) / range.interval) : AudioProcessorParameterWithID::getNumSteps();
        case Type::other:       break;
    }

    return AudioProcessorParameterWithID::getNumSteps();
}

juce::String ScriptedControlAudioParameter::getText (float normalisedValue, int) const
{
    const auto range = getRange();
    const auto position = juce::jlimit (0.0f, 1.0f, normalisedValue), value = toValue (range, position);     // which the control gets
    const auto mode = getMode();

    switch (type)
    {
        case Type::slider:      return mode == SliderMode::TempoSync ? juce::String (TempoSyncTable::getEntry (juce::roundToInt (value)).name)
                                                                     : juce::String (value * getTextFactor (mode), juce::jmax (1, countDecimals (range.interval * getTextFactor (mode))));
        case Type::button:      return position > 0.5f ? "On" : "Off";
        case Type::comboBox:    return getItems()[juce::roundToInt (value) - 1];
        case Type::panel:       return range.interval < 1.0f ? juce::String (value, 2) : juce::String (juce::roundToInt (value));
        case Type::other:       break;
    }

    return {};
}

float ScriptedControlAudioParameter::getValueForText (const juce::String& text) const
{
    if (type == Type::slider && isTypedSilence (text))
        return 0.0f;

    if ((type == Type::slider || type == Type::panel) && ! hasTypedNumber (text))
        return getValue();

    const auto range = getRange();

    switch (type)
    {
        case Type::panel:
        case Type::slider:      return toPosition (range, static_cast<float> (readSliderText (getMode(), text, toValue (range, getValue()))));
        case Type::button:      return text == "On" ? 1.0f : 0.0f;
        case Type::comboBox:    return getItems().contains (text) ? toPosition (range, static_cast<float> (getItems().indexOf (text) + 1)) : getValue();
        case Type::other:       break;
    }

    return 0.0f;
}

} // namespace orva
