#include "studio/graph/PropertyRows.h"

#include "base/text/EmbeddedFonts.h"
#include "base/text/TypedNumber.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "nodes/source/CodeHelpers.h"
#include "scripting/graphics/ApiHelpers.h"
#include "studio/graph/ExpressionPropertyComponent.h"
#include "studio/graph/ScrollableParent.h"
#include "studio/graph/TreeValue.h"
#include "ui/widgets/FileNameValuePropertyComponent.h"

namespace scriptnode
{

static const juce::Colour green (0xff90ffb1);

static juce::String getShortName (const juce::String& id)
{
    return id.fromLastOccurrenceOf (".", false, false);
}

/** Opens inside the graph's window. */
static void showCallOut (std::unique_ptr<juce::Component> content, juce::Component& target)
{
    auto* parent = target.findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();
    const auto area = parent != nullptr ? parent->getLocalArea (&target, target.getLocalBounds()) : target.getScreenBounds();
    juce::CallOutBox::launchAsynchronously (std::move (content), area, parent);
}

//==============================================================================
ToggleButtonPropertyComponent::ToggleButtonPropertyComponent (const juce::String& name, const juce::Value& v) : PropertyComponent (name), value (v)
{
    button.setClickingTogglesState (true);
    button.setLookAndFeel (&look);
    button.onClick = [this] { value = button.getToggleState(); };
    addAndMakeVisible (button);
    value.addListener (this);
    valueChanged (value);
}

void ToggleButtonPropertyComponent::valueChanged (juce::Value&)
{
    button.setToggleState (value.getValue(), juce::dontSendNotification);
    button.setButtonText (button.getToggleState() ? "Enabled" : "Disabled");
}

//==============================================================================
SliderWithLimit::SliderWithLimit (const juce::String& name, const juce::Value& v, std::function<juce::Range<double>()> limits, double interval)
    : PropertyComponent (name), readLimits (std::move (limits)), value (v)
{
    slider.setColour (juce::Slider::thumbColourId, juce::Colour (0xff666666));
    slider.setColour (juce::Slider::textBoxTextColourId, juce::Colours::white);
    slider.setColour (juce::TextEditor::textColourId, juce::Colours::white);
    slider.setLimits (readLimits(), interval);
    slider.onValueChange = [this] { value = slider.getValue(); };
    addAndMakeVisible (slider);
    value.addListener (this);
    valueChanged (value);
}

/** A slider that refers to the value would cut it to its limits, and store that. */
void SliderWithLimit::valueChanged (juce::Value&)
{
    const double newValue = value.getValue();

    if (slider.getRange().clipValue (newValue) != newValue)
        slider.setLimits (readLimits(), slider.interval);

    slider.setValue (newValue, juce::dontSendNotification);
}

SliderWithLimit::Setter::Setter() : juce::Slider (LinearBar, TextBoxBelow)
{
    setScrollWheelEnabled (false);
    setLookAndFeel (&look);
}

/** Only drags go in steps. The range itself has none, since a slider would move the stored value to the nearest one as soon as it is shown. */
void SliderWithLimit::Setter::setLimits (juce::Range<double> limits, double newInterval)
{
    interval = newInterval;
    setRange (limits.getStart(), juce::jmax (limits.getEnd(), limits.getStart() + interval), 0.0);
}

double SliderWithLimit::Setter::snapValue (double value, DragMode mode)
{
    return mode == notDragging ? value : getMinimum() + interval * std::round ((value - getMinimum()) / interval);
}

double SliderWithLimit::Setter::getValueFromText (const juce::String& text)
{
    const auto value = orva::readTypedNumber (text, getValue());

    // The slider moves in steps of a tenth of the last digit that was typed.
    auto numDigits = 1;

    for (auto shifted = value; numDigits < 5 && std::fmod (shifted, 1.0) != 0.0; shifted *= 10.0)
        ++numDigits;

    setLimits ({ juce::jmin (value, getMinimum()), juce::jmax (value, getMaximum()) }, std::pow (10.0, -numDigits));
    return value;
}

juce::String SliderWithLimit::Setter::getTextFromValue (double value)
{
    return CodeHelpers::formatDouble (value);
}

juce::Label* SliderWithLimit::Setter::Look::createSliderTextBox (juce::Slider& slider)
{
    auto* label = LookAndFeel_V2::createSliderTextBox (slider);
    label->setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    return label;
}

void SliderWithLimit::Setter::Look::drawLinearSlider (juce::Graphics& g, int, int, int, int, float, float, float, juce::Slider::SliderStyle, juce::Slider& slider)
{
    g.fillAll (juce::Colour (0xff393939));
    g.setColour (juce::Colour (0xff333333));
    g.drawRect (slider.getLocalBounds());

    const auto area = slider.getLocalBounds().toFloat().reduced (2.0f);
    const auto position = juce::jlimit (0.0, 1.0, (slider.getValue() - slider.getMinimum()) / (slider.getMaximum() - slider.getMinimum()));
    const auto x = area.getX() + area.getWidth() * static_cast<float> (position);
    const auto start = slider.getMinimum() < 0.0 && slider.getMaximum() > 0.0 ? area.getCentreX() : area.getX();

    g.setColour (juce::Colour (0xff646464));
    g.fillRect (area.withLeft (juce::jmin (x, start)).withRight (juce::jmax (x, start)));
}

//==============================================================================
ColourSelectorPropertyComponent::ColourSelectorPropertyComponent (const juce::String& name, const juce::Value& value) : PropertyComponent (name), content (value)
{
    addAndMakeVisible (content);
}

ColourSelectorPropertyComponent::ColourComp::ColourComp (const juce::Value& v) : value (v)
{
    const juce::Colour none, white = juce::Colours::white;
    label.setColour (juce::Label::backgroundColourId, none);
    label.setColour (juce::Label::outlineColourId, none);
    label.setColour (juce::Label::outlineWhenEditingColourId, green);
    label.setColour (juce::Label::textColourId, white);
    label.setColour (juce::Label::textWhenEditingColourId, white);
    label.setColour (juce::TextEditor::highlightColourId, white.contrasting (0.5f));
    label.setColour (juce::TextEditor::highlightedTextColourId, white);
    label.setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    label.setEditable (true);
    label.onTextChange = [this] { store (juce::Colour::fromString (label.getText().removeCharacters ("#"))); };
    addAndMakeVisible (label);
    value.addListener (this);
    refresh();
}

ColourSelectorPropertyComponent::ColourComp::~ColourComp()
{
    if (openSelector != nullptr)
        openSelector->removeChangeListener (this);
}

void ColourSelectorPropertyComponent::ColourComp::refresh()
{
    colour = ApiHelpers::colourFromVar (value.getValue());
    label.setText ("#" + colour.toDisplayString (true), juce::dontSendNotification);
    repaint();
}

void ColourSelectorPropertyComponent::ColourComp::store (juce::Colour newColour)
{
    value = static_cast<juce::int64> (newColour.getARGB());
}

void ColourSelectorPropertyComponent::ColourComp::paint (juce::Graphics& g)
{
    const auto swatch = getLocalBounds().withTrimmedLeft (80);
    g.fillCheckerBoard (swatch.toFloat(), 10.0f, 10.0f, juce::Colour (0xff888888), juce::Colour (0xff444444));
    g.setColour (colour);
    g.fillRect (swatch);
    g.setColour (juce::Colours::white.withAlpha (0.5f));
    g.drawRect (swatch);
}

void ColourSelectorPropertyComponent::ColourComp::mouseDown (const juce::MouseEvent&)
{
    using Selector = juce::ColourSelector;
    auto selector = std::make_unique<Selector> (Selector::showAlphaChannel | Selector::showSliders | Selector::showColourspace, 4, 7);
    selector->setColour (Selector::backgroundColourId, juce::Colour());
    selector->setColour (Selector::labelTextColourId, juce::Colours::white);
    selector->setCurrentColour (colour.isTransparent() ? colour.withAlpha (1.0f) : colour, juce::dontSendNotification);     // else the first choice isn't seen
    selector->addChangeListener (this);
    selector->setSize (300, 300);
    openSelector = selector.get();
    showCallOut (std::move (selector), *this);
}

void ColourSelectorPropertyComponent::ColourComp::changeListenerCallback (juce::ChangeBroadcaster* selector)
{
    store (static_cast<juce::ColourSelector*> (selector)->getCurrentColour());
}

//==============================================================================
std::unique_ptr<juce::PropertyComponent> makePropertyComponent (NodeBase& node, const juce::ValueTree& part, const juce::Identifier& id)
{
    const auto name = id.toString(), shortName = getShortName (name);
    const auto value = TreeValue::create (node, part, id);

    const auto makeChoice = [&] (const juce::StringArray& choices)
    {
        juce::Array<juce::var> values;

        for (const auto& choice : choices)
            values.add (choice);

        return std::make_unique<juce::ChoicePropertyComponent> (value, name, choices, values);
    };

    if (shortName == "Converter")
        return makeChoice ({ "Identity", "Decibel2Gain", "Gain2Decibel", "DryAmount", "WetAmount", "SubtractFromOne" });

    if (shortName == "OpType")
        return makeChoice ({ "SetValue", "Multiply", "Add" });

    if (id == PropertyIds::NodeColour)
        return std::make_unique<ColourSelectorPropertyComponent> (name, value);

    if (id == PropertyIds::MinValue || id == PropertyIds::MaxValue)
    {
        const auto readLimits = [n = NodeBase::Ptr (&node), part, id]
        {
            const TreeReader lock (*n);
            const double current = part[id], lowest = part.getProperty (PropertyIds::LowerLimit, 0.0), highest = part.getProperty (PropertyIds::UpperLimit, 1.0);
            return juce::Range<double> (juce::jmin (current, lowest), juce::jmax (current, highest));
        };

        const auto interval = readTree (node, [&] { return juce::jmax (1.0e-5, static_cast<double> (part.getProperty (PropertyIds::StepSize, 0.01))); });
        return std::make_unique<SliderWithLimit> (name, value, readLimits, interval);
    }

    if (name == "SoulPatch")
    {
        auto& controller = node.getLink().controller;
        const auto folder = controller.getSampleManager().getFileHandler().getSubDirectory (FileHandlerBase::AdditionalSourceCode);
        return std::make_unique<FileNameValuePropertyComponent> (name, folder.getChildFile (value.toString()), value, controller.getUserPrompt());
    }

    if (shortName == "LockNumChannels" || shortName == "Enabled")
        return std::make_unique<ToggleButtonPropertyComponent> (name, value);

    if (shortName == "Expression")
        return std::make_unique<ExpressionPropertyComponent> (name, value);

    if (id == PropertyIds::Value || id == PropertyIds::StepSize || id == PropertyIds::SkewFactor || id == PropertyIds::MidPoint
        || id == PropertyIds::NumChannels || id == PropertyIds::BypassRampTimeMs || id == PropertyIds::CommentWidth)
    {
        auto row = std::make_unique<juce::TextPropertyComponent> (juce::Value (new NumberValue (node, part, id)), name, 256, false);
        const auto parameter = id == PropertyIds::Value ? readTree (node, [&] { return node.getParameter (part); }) : nullptr;
        row->setEnabled (parameter == nullptr || ! parameter->isSetByConnection());     // that would have the say again at the next start
        return row;
    }

    const auto isComment = id == PropertyIds::Comment;
    auto row = std::make_unique<juce::TextPropertyComponent> (value, name, isComment ? 2048 : 256, isComment);

    // When the graph is opened again, the node is made by its path, and finds the stored values of its own parameters by their names.
    if (id == PropertyIds::FactoryPath || (id == PropertyIds::ID && part.hasType (PropertyIds::Parameter) && node.asContainer() == nullptr))
        row->setEnabled (false);

    return row;
}

} // namespace scriptnode
