#include "studio/graph/CodePopup.h"
#include "studio/graph/PropertyRows.h"
#include "studio/graph/TreeValue.h"
#include "base/text/EmbeddedFonts.h"
#include "core/threads/LockHelpers.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

/** The inline functions that a node can call: those with one parameter. */
static juce::StringArray getCallbackNames (NodeBase& node)
{
    auto* script = dynamic_cast<JavascriptProcessor*> (node.getScriptProcessor());

    if (script == nullptr)
        return {};

    const LockHelpers::SafeLock lock (&node.getLink().controller, LockHelpers::Type::ScriptLock);
    auto* engine = script->getScriptEngine();
    return engine != nullptr ? OrvaJavascriptEngine::getInlineFunctionNames (&engine->getRootObject(), 1) : juce::StringArray();
}

static juce::StringArray getReceiveNodes (NodeBase& node)
{
    juce::StringArray ids;
    const TreeReader lock (node);

    if (const auto* network = node.getNetwork())
        for (const auto& other : network->getNodes())
            if (other->getValueTree()[PropertyIds::FactoryPath].toString() == "routing.receive" && network->isInGraph (*other))
                ids.add (other->getNodeId());

    return ids;
}

/** Lets a button switch the value. Its text stays the same, and is paler while it is off. */
static void makeSwitch (juce::TextButton& button, const juce::Value& value)
{
    button.setClickingTogglesState (true);
    button.onStateChange = [&button] { button.setAlpha (button.getToggleState() ? 1.0f : 0.5f); };
    button.getToggleStateValue().referTo (value);
    button.onStateChange();
}

/** A setting of a node, and whether it is seen from outside of a compound node. */
class NodePropertyComponent : public juce::PropertyComponent
{
public:
    NodePropertyComponent (NodeBase& node, const juce::ValueTree& setting, const juce::String& id)
        : PropertyComponent (id), content (node, setting, id.fromLastOccurrenceOf (".", false, false))
    {
        addAndMakeVisible (content);
    }

    void refresh() override {}

private:
    struct Comp : public juce::Component,
                  private juce::Value::Listener
    {
        Comp (NodeBase& node, const juce::ValueTree& setting, const juce::String& name)
            : value (juce::StringArray { "ResetValue", "SampleIndex" }.contains (name) ? juce::Value (new NumberValue (node, setting, PropertyIds::Value))
                                                                                       : TreeValue::create (node, setting, PropertyIds::Value))
        {
            editor = createEditor (node, name);
            editor->setLookAndFeel (&look);
            addAndMakeVisible (*editor);
            value.addListener (this);
            valueChanged (value);

            makeSwitch (publicButton, TreeValue::create (node, setting, PropertyIds::Public));
            publicButton.setLookAndFeel (&look);
            publicButton.setTooltip ("Show the setting outside of a compound node");
            addAndMakeVisible (publicButton);
        }

        ~Comp() override
        {
            editor->setLookAndFeel (nullptr);
            publicButton.setLookAndFeel (nullptr);
        }

        std::unique_ptr<juce::Component> createEditor (NodeBase& node, const juce::String& name)
        {
            if (juce::StringArray { "FillMode", "UseMidi", "UseResetValue", "UseFreqDomain" }.contains (name))
            {
                auto button = std::make_unique<juce::TextButton> ("Enabled");
                makeSwitch (*button, value);
                return button;
            }

            if (name == "Callback" || name == "Connection")
            {
                auto menu = std::make_unique<juce::ComboBox>();
                menu->addItemList (name == "Callback" ? getCallbackNames (node) : getReceiveNodes (node), 1);
                menu->onChange = [this, m = menu.get()] { value = m->getText(); };
                return menu;
            }

            if (name == "Code" && hasProgram (node))
            {
                auto button = std::make_unique<juce::TextButton> ("Edit Code");
                button->onClick = [this, n = NodeBase::Ptr (&node)] { showCodeEditor (*n, *this); };
                return button;
            }

            auto text = std::make_unique<juce::Label>();        // nobody wants to hear half a formula
            text->setFont (orva::EmbeddedFonts::getRegularFont (14.0f));
            text->setColour (juce::Label::backgroundColourId, fieldColour);
            text->setColour (juce::Label::textColourId, juce::Colours::black);
            text->setEditable (true, true, false);
            text->getTextValue().referTo (value);
            return text;
        }

        void valueChanged (juce::Value&) override
        {
            if (auto* menu = dynamic_cast<juce::ComboBox*> (editor.get()))
                menu->setText (value.toString(), juce::dontSendNotification);
        }

        void resized() override
        {
            auto area = getLocalBounds();
            publicButton.setBounds (area.removeFromRight (40));
            editor->setBounds (area);
        }

        OvPropertyPanelLookAndFeel look;
        juce::Value value;
        std::unique_ptr<juce::Component> editor;
        juce::TextButton publicButton { "Public" };
    };

    Comp content;
};

std::unique_ptr<juce::PropertyComponent> makeNodePropertyComponent (NodeBase& node, const juce::ValueTree& setting)
{
    return std::make_unique<NodePropertyComponent> (node, setting, readTree (node, [&] { return setting[PropertyIds::ID].toString(); }));
}

} // namespace scriptnode
