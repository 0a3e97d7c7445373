#include "plugin/ScriptedControlAudioParameter.h"

#include "base/text/TypedNumber.h"
#include "base/variables/VarBits.h"
#include "core/controller/MainController.h"
#include "core/controller/TempoSyncTable.h"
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
      module (&owner), script (owner), controlId (control.getName())
{
    describe (control);
    knownPosition = getDefaultValue();
}

bool ScriptedControlAudioParameter::isFor (const ScriptComponent& control) const noexcept
{
    return controlId == control.getName() && &control.getContent() == script.getScriptingContent();
}

void ScriptedControlAudioParameter::describe (const ScriptComponent& control)
{
    static constexpr std::pair<const char*, Type> types[] =
    {
        { "ScriptSlider", Type::slider }, { "ScriptButton", Type::button }, { "ScriptComboBox", Type::comboBox }, { "ScriptPanel", Type::panel }
    };

    for (auto& [name, t] : types)
        if (control.getObjectName().toString() == name)
            type = t;

    const auto travel = control.getTravel();

    range.start = static_cast<float> (travel.start);
    range.end = static_cast<float> (travel.end);
    range.interval = static_cast<float> (travel.interval);
    range.skew = static_cast<float> (travel.skew);
    isMeta = control.getPropertyByIndex (PropertyIndex::isMetaParameter);

    switch (type)
    {
        case Type::slider:
        {
            const auto& slider = dynamic_cast<const ScriptingApi::ScriptSlider&> (control);
            suffix = slider.getSuffix().trim();     // hosts put a blank before it
            textFactor = slider.getMode() == SliderMode::NormalizedPercentage ? 100.0f : 1.0f;
            isNoteLength = slider.getMode() == SliderMode::TempoSync;
            break;
        }

        case Type::button:
            isMeta = isMeta || toDouble (getProperty (control, "radioGroup")) != 0.0;
            break;

        case Type::comboBox:
            items = dynamic_cast<const ScriptingApi::ScriptComboBox&> (control).getItemList();
            break;

        case Type::panel:
            range.interval = juce::jmax (0.001f, range.interval);
            break;

        case Type::other:
            break;
    }
}

//==============================================================================
int ScriptedControlAudioParameter::getControlIndex() const
{
    const auto* content = module != nullptr ? script.getScriptingContent() : nullptr;
    return content != nullptr ? content->getComponents().indexOf (controlId) : -1;
}

float ScriptedControlAudioParameter::normalise (float value) const
{
    return isRangeEmpty() ? 0.0f : range.convertTo0to1 (juce::jlimit (range.start, range.end, value));
}

/** Where the control stands. */
float ScriptedControlAudioParameter::getPosition() const
{
    const auto index = getControlIndex();
    return index >= 0 ? normalise (script.getControlValue (index)) : 0.0f;
}

/** Which of the returningValues the host may be setting on this thread. */
static size_t findWay()      { return juce::MessageManager::existsAndIsCurrentThread() ? 1 : 0; }

float ScriptedControlAudioParameter::getValue() const
{
    const auto position = hasHostValue ? normalise (hostValue) : getPosition();

    // JUCE's wrapper keeps a value to itself that equals this one, but whatever comes back has to be seen.
    return returningValues[findWay()].isLastExpected() ? std::nextafter (position, position < 0.5f ? 1.0f : 0.0f) : position;
}

float ScriptedControlAudioParameter::getDefaultValue() const
{
    const auto index = getControlIndex();
    return index >= 0 ? normalise (script.getControlDefaultValue (index)) : 0.0f;
}

void ScriptedControlAudioParameter::setValue (float newValue)
{
    using Origin = ReturningValues::Origin;

    // JUCE's wrapper sets what it is being told.
    if (module == nullptr || isRangeEmpty() || tellingThread == juce::Thread::getCurrentThreadId())
        return;

    auto& returning = returningValues[findWay()];
    const auto position = juce::jlimit (0.0f, 1.0f, newValue);
    const auto value = range.snapToLegalValue (range.convertFrom0to1 (position));
    const auto isThere = [&] { return isSamePosition (position, getPosition()) || isSamePosition (normalise (value), getPosition()); };
    const auto origin = module->getMainController()->getKillStateHandler().isAudioRunning() ? returning.findOrigin (position) : Origin::host;

    // While older values come back, the host may want them. The last one shows that it has that.
    if (origin != Origin::told || returning.isLast (position))
        knownPosition = position;

    // The audio thread may be about to set another value that the host wanted before.
    if (isThere())
        hasHostValue = false;

    if (isThere())
        return;

    if (origin == Origin::told)
    {
        if (doubt != nullptr)
            hasHostValue = false;

        return;
    }

    if (origin == Origin::host)
        isUntold = false;

    hostValue = value;
    doubt = origin == Origin::unclear ? &returning : nullptr;
    hasHostValue = true;

    if (mayApplyNow())
        applyHostValue();
}

bool ScriptedControlAudioParameter::mayApplyNow() const
{
    return juce::MessageManager::existsAndIsLockedByCurrentThread() || ! module->getMainController()->getKillStateHandler().isAudioRunning();
}

void ScriptedControlAudioParameter::applyHostValue()
{
    // A doubtful value is only handed back if a newer one follows. Else it is automation.
    if (const auto* returning = doubt.load(); ! hasHostValue || (returning != nullptr && (isUntold || returning->isLastExpected())))
        return;

    const auto index = getControlIndex();

    // While the script is compiled the value waits, or its callback would be lost.
    if (index < 0 || ! script.isReadyForAudio() || ! hasHostValue.exchange (false))
        return;

    applyingThread = juce::Thread::getCurrentThreadId();
    script.setControlValue (index, hostValue.load());
    script.sendChangeMessage();
    applyingThread = nullptr;
}

void ScriptedControlAudioParameter::sendToHost()
{
    if (! isUntold.exchange (false) || (hasHostValue && doubt == nullptr))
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
int ScriptedControlAudioParameter::getNumSteps() const
{
    switch (type)
    {
        case Type::button:      return 2;
        case Type::comboBox:    return items.size();
        case Type::slider:
        case Type::panel:       return range.interval > 0.0f ? static_cast<int> (juce::jmax (0.0f, range.end - range.start) / range.interval) : AudioProcessorParameterWithID::getNumSteps();
        case Type::other:       break;
    }

    return AudioProcessorParameterWithID::getNumSteps();
}

juce::String ScriptedControlAudioParameter::getText (float normalisedValue, int) const
{
    const auto position = juce::jlimit (0.0f, 1.0f, normalisedValue);
    const auto value = isRangeEmpty() ? range.start : range.snapToLegalValue (range.convertFrom0to1 (position));     // which the control gets

    switch (type)
    {
        case Type::slider:      return isNoteLength ? juce::String (TempoSyncTable::getEntry (juce::roundToInt (value)).name)
                                                    : juce::String (value * textFactor, juce::jmax (1, countDecimals (range.interval * textFactor)));
        case Type::button:      return position > 0.5f ? "On" : "Off";
        case Type::comboBox:    return items[juce::roundToInt (value) - 1];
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

    switch (type)
    {
        case Type::panel:
        case Type::slider:      return normalise (isNoteLength ? static_cast<float> (TempoSyncTable::getIndex (text.toRawUTF8())) : static_cast<float> (readTypedNumber (text)) / textFactor);
        case Type::button:      return text == "On" ? 1.0f : 0.0f;
        case Type::comboBox:    return items.contains (text) ? normalise (static_cast<float> (items.indexOf (text) + 1)) : getValue();
        case Type::other:       break;
    }

    return 0.0f;
}

} // namespace orva
