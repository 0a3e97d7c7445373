#include "ui/widgets/OvSlider.h"
#include "base/text/TypedNumber.h"
#include "core/controller/TempoSyncTable.h"
#include "core/factory/ValueText.h"
#include "core/modulation/GlobalModulatorSource.h"
#include "core/tree/ProcessorIterator.h"
#include "ui/lookandfeel/WidgetColourIds.h"

namespace orva
{

OvSlider::OvSlider (const juce::String& name) : juce::Slider (name), MacroControlledWidget (static_cast<juce::Component&> (*this))
{
    setScrollWheelEnabled (true);
    setWantsKeyboardFocus (false);
    WidgetColourIds::setDefaults (*this);
    setColour (juce::TextEditor::highlightColourId, juce::Colour (0x7f90ffb1));
    setColour (juce::TextEditor::focusedOutlineColourId, juce::Colour (0xff90ffb1));
}

OvSlider::~OvSlider()
{
    inputEditor.reset();
    setLookAndFeel (nullptr);
}

void OvSlider::setup (Processor* newProcessor, int newParameterIndex, const juce::String& newName)
{
    MacroControlledWidget::setup (newProcessor, newParameterIndex, newName);
    useGlobalLook();
    WidgetColourIds::setDefaults (*this);

    modeValues.fill (0.0);
    setDoubleClickReturnValue (true, newProcessor->getDefaultValue (newParameterIndex), juce::ModifierKeys::altModifier);
    setName (newName);
}

void OvSlider::updateValue (juce::NotificationType)
{
    if (getProcessor() == nullptr)
        return;

    const auto isLocked = checkMacroConnection();
    setEnabled (! isLocked);
    numberTag.setNumber (isLocked ? getMacroIndex() + 1 : 0);

    const auto value = (double) getProcessor()->getAttribute (getParameterIndex());
    rememberValue (value);

    if (! isTwoValue())
        setValue (value, juce::dontSendNotification);
}

//==============================================================================
void OvSlider::rememberValue (double value)
{
    if (mode != Mode::numModes)
        modeValues[(size_t) mode] = value;
}

void OvSlider::setMode (Mode newMode)
{
    if (newMode == mode)
        return;

    normRange = getSliderRange (newMode);
    applyRange();
    changeMode (newMode);
}

void OvSlider::setMode (Mode newMode, double min, double max, double middlePosition, double stepSize)
{
    applyModeRange (min, max, middlePosition, stepSize);

    if (newMode != mode)
        changeMode (newMode);
}

void OvSlider::applyModeRange (double min, double max, double middlePosition, double stepSize)
{
    normRange.start = min;
    normRange.end = juce::jmax (min, max);
    normRange.interval = stepSize != notGiven ? stepSize : 0.01;
    normRange.skew = 1.0;

    if (middlePosition != notGiven)
        setSliderCentre (normRange, middlePosition);

    applyRange();
}

void OvSlider::applyRange()
{
    setRange (normRange.start, normRange.end, normRange.interval);
    setSkewFactor (normRange.skew, false);
    repaint();
}

void OvSlider::changeMode (Mode newMode)
{
    mode = newMode;
    setTextValueSuffix (getSliderSuffix (mode, getPanValue()));

    if (mode != Mode::numModes)
        setValue (modeValues[(size_t) mode], juce::dontSendNotification);

    updateText();
}

//==============================================================================
/** The percentage without its fraction. 0.29 has none, though 100 times the nearest number is a little less than 29. */
static int getWholePercent (double value)
{
    const auto percent = value * 100.0;
    return (int) (percent + std::copysign (1.0e-4, percent));
}

juce::String OvSlider::getTextFromValue (double value)
{
    switch (mode)
    {
        case Mode::Frequency:               return frequencyToText ((float) value);
        case Mode::NormalizedPercentage:    return juce::String (getWholePercent (value)) + "%";
        case Mode::Pan:                     setTextValueSuffix (getSliderSuffix (mode, getPanValue())); break;

        case Mode::TempoSync:
            if (const auto index = (int) value; index < TempoSyncTable::size)
                return index >= 0 ? TempoSyncTable::getEntry (index).name : "";

            return "Invalid";

        default: break;
    }

    return juce::Slider::getTextFromValue (value);
}

double OvSlider::getValueFromText (const juce::String& text)
{
    return isTypedSilence (text) ? getMinimum() : readSliderText (mode, text, getValue());
}

//==============================================================================
bool OvSlider::isMovedByGlobalModulator() const
{
    auto* source = getProcessor() != nullptr ? findFirstProcessorOfType<GlobalModulatorSource> (getProcessor()->getMainController()) : nullptr;
    return source != nullptr && source->isMovingAttribute (getProcessor(), getParameterIndex());
}

void OvSlider::mouseDown (const juce::MouseEvent& e)
{
    if (handledByMenu (e))
        return;

    if (e.mods.isShiftDown() && isEnabled() && getWidth() > 25)
    {
        pressMovesControl = false;

        if (! isTwoValue())
            openInputEditor();

        return;
    }

    addToLearningMacro();
    pressMovesControl = ! isMovedByGlobalModulator();

    if (pressMovesControl)
        juce::Slider::mouseDown (e);
}

void OvSlider::mouseDrag (const juce::MouseEvent& e)
{
    touchTimer.distance = (float) e.getDistanceFromDragStart();

    if (pressMovesControl && isEnabled())
        juce::Slider::mouseDrag (e);
}

void OvSlider::mouseUp (const juce::MouseEvent& e)
{
    touchTimer.stopTimer();

    if (pressMovesControl)
        juce::Slider::mouseUp (e);
}

void OvSlider::mouseDoubleClick (const juce::MouseEvent& e)
{
    if (pressMovesControl)
        juce::Slider::mouseDoubleClick (e);
}

void OvSlider::resized()
{
    juce::Slider::resized();
    layOutTag();
}

//==============================================================================
void OvSlider::valueChanged()
{
    if (! isTwoValue())
        sendValueToMacro (getValue());

    if (addToLearningMacro() || isTwoValue())
        return;

    rememberValue (getValue());

    if (getProcessor() != nullptr)
        getProcessor()->setInternalAttribute (getParameterIndex(), (float) getValue());

    hasMoved = true;
}

void OvSlider::startedDragging()
{
    setHeld (true);

    // The slider may show a value that lies between two steps as one of them.
    hasMoved = false;
    valueBefore = getProcessor() != nullptr ? getProcessor()->getAttribute (getParameterIndex()) : (float) getValue();
}

void OvSlider::stoppedDragging()
{
    touchTimer.stopTimer();

    if (hasMoved)
        setAttributeWithUndo ((float) getValue(), valueBefore);

    setHeld (false);
}

} // namespace orva
