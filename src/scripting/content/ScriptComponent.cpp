#include "scripting/content/ScriptComponent.h"

#include "base/variables/SharedProperties.h"
#include "core/controller/ControlSelection.h"
#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"
#include "scripting/content/Content.h"
#include "scripting/graphics/ApiHelpers.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

namespace
{
    constexpr juce::int64 argb (juce::uint32 colour)    { return colour; }
}

ScriptComponent::ScriptComponent (Content& c, const juce::Identifier& componentName, int numConstants)
    : ConstScriptingObject (c.getOwner(), c.getProcessor(), numConstants),
      UpdateDispatcher::Listener (&c.getUpdateDispatcher()),
      name (componentName),
      content (&c),
      properties (componentName.isValid() ? c.findNode (componentName.toString()) : juce::ValueTree (TreeTypes::Component)),
      callbackSender (*this, &c.getUpdateDispatcher())
{
    value.set (0.0);
    updateParentName();

    addProperties ({ { "text", name.toString() },
                     { "visible", true },
                     { "enabled", true },
                     { "x", {} },
                     { "y", {} },
                     { "width", {} },
                     { "height", {} },
                     { "min", 0.0 },
                     { "max", 1.0 },
                     { "defaultValue", 0 },
                     { "tooltip", "" },
                     { "bgColour", argb (0x55ffffff) },
                     { "itemColour", argb (0x66333333) },
                     { "itemColour2", argb (0xfb111111) },
                     { "textColour", argb (0xffffffff) },
                     { "macroControl", -1 },
                     { "saveInPreset", true },
                     { "isPluginParameter", false },
                     { "pluginParameterName", "" },
                     { "isMetaParameter", false },
                     { "linkedTo", "" },
                     { "useUndoManager", false },
                     { "parentComponent", "" },
                     { "processorId", " " },
                     { "parameterId", "" } });

    jassert (properties.size() == PropertyIndex::numBaseProperties);
    ScriptComponent::deactivateDefaultProperties();
    registerScriptFunctions();
}

ScriptComponent::~ScriptComponent() = default;

MainController* ScriptComponent::getController() const    { return content->getController(); }

void ScriptComponent::primaryMouseAction (const juce::MouseEvent&, juce::Component*)
{
    content->getController()->getControlSelection().select (*this, *getProcessor());
}

//==============================================================================
void ScriptComponent::setDefaultBounds (int x, int y, int width, int height)
{
    setDefaults ({ { "x", x }, { "y", y }, { "width", width }, { "height", height } });
}

void ScriptComponent::activate (std::initializer_list<int> indexes)
{
    for (auto index : indexes)
        properties.setActive (index, true);
}

void ScriptComponent::deactivate (std::initializer_list<int> indexes)
{
    for (auto index : indexes)
        properties.setActive (index, false);
}

void ScriptComponent::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::isPluginParameter });
}

void ScriptComponent::initPropertyFromStoredValue (int index)
{
    applyProperty (index, properties.get (index), juce::dontSendNotification);
}

//==============================================================================
/** Once the interface stands, widgets always hear of it: what a script assigns, as in panel["x"] = 5, comes without notification. */
void ScriptComponent::setPropertyByIndex (int index, const juce::var& newValue, juce::NotificationType notification)
{
    if (properties.set (index, newValue) && (notification != juce::dontSendNotification || ! content->isCreationAllowed()))
        sendPropertyChange (index);
}

void ScriptComponent::setScriptObjectPropertyWithChangeMessage (const juce::Identifier& id, const juce::var& newValue,
                                                                juce::NotificationType notification)
{
    if (const auto index = properties.indexOf (id); index >= 0)
        applyProperty (index, newValue, notification);
}

void ScriptComponent::setPropertiesFromJSON (const juce::var& object)
{
    auto* members = object.getDynamicObject();

    if (members == nullptr)
        return;

    const auto values = SharedProperties (*members).copy();

    const auto apply = [this, &values] (int index)
    {
        if (const auto* newValue = values.getVarPointer (properties.getId (index)))
            applyScriptedProperty (index, *newValue, juce::sendNotification);
    };

    const auto hasPriority = [this] (int index)
    {
        return std::find (priorityProperties.begin(), priorityProperties.end(), index) != priorityProperties.end();
    };

    for (auto index : priorityProperties)
        apply (index);

    for (int i = 0; i < properties.size(); ++i)
        if (! hasPriority (i))
            apply (i);
}

juce::Rectangle<int> ScriptComponent::getPosition() const
{
    return { getPropertyByIndex (PropertyIndex::x), getPropertyByIndex (PropertyIndex::y),
             getPropertyByIndex (PropertyIndex::width), getPropertyByIndex (PropertyIndex::height) };
}

juce::Colour ScriptComponent::getColour (int index) const
{
    return ApiHelpers::colourFromVar (getPropertyByIndex (index));
}

int ScriptComponent::indexForKey (const juce::var& key) const
{
    const auto index = properties.indexOf (juce::StringRef (key.toString()));
    return properties.isActive (index) ? index : -1;
}

//==============================================================================
void ScriptComponent::setValue (const juce::var& newValue)
{
    value.set (newValue);
    isSetByScript = true;
    sendToFollowers (newValue);
    sendUpdate();
}

juce::NormalisableRange<double> ScriptComponent::getRange (double stepSize) const
{
    juce::NormalisableRange<double> range;
    range.start = toDouble (getPropertyByIndex (PropertyIndex::min));
    range.end = juce::jmax (range.start, toDouble (getPropertyByIndex (PropertyIndex::max)));
    range.interval = stepSize;
    return range;
}

void ScriptComponent::sendToFollowers (const juce::var& newValue)
{
    const auto current = links.get();

    for (auto& follower : current->followers)
        follower->setValue (newValue);
}

juce::ValueTree ScriptComponent::exportAsValueTree() const
{
    return { TreeTypes::Control, { { PropertyIds::type, getObjectName().toString() },
                                   { PropertyIds::id, name.toString() },
                                   { PropertyIds::value, Content::createStoredControlValue (value.get()) } } };
}

void ScriptComponent::restoreFromValueTree (const juce::ValueTree& tree)
{
    value.set (Content::convertStoredControlValue (tree[PropertyIds::value]));
}

//==============================================================================
void ScriptComponent::sendPropertyChange (int index)
{
    changedProperties |= std::uint64_t (1) << index;
    enqueueListener();

    const auto present = links.get();       // a script may link others meanwhile

    for (auto& follower : present->followers)
        follower->sendPropertyChange (index);       // it may show that of this control

    if (index != PropertyIndex::min && index != PropertyIndex::max)
        return;

    getController()->getMacroManager().getMidiControlAutomationHandler().sendPooledChangeMessage();     // tables show the range

    if (auto* owner = content->getOwner())
        owner->tellHost (*this);        // the value stands somewhere else
}

void ScriptComponent::sendUpdate()
{
    valueChanged = true;
    enqueueListener();
}

void ScriptComponent::handleUpdate()
{
    const Ptr keepAlive (this);
    const auto changedNow = changedProperties.exchange (0);

    for (int i = 0; i < properties.size(); ++i)
        if ((changedNow >> i & 1) != 0)
            propertyListeners.call ([&] (PropertyListener& l) { l.propertyChanged (i, getPropertyByIndex (i)); });

    if (valueChanged.exchange (false))
        sendSynchronousChangeMessage();
}

/** The message may come when the instance is gone, so it keeps nothing alive. */
void ScriptComponent::sendSubComponentChangeMessage (ScriptComponent* subComponent, bool wasAdded)
{
    using WeakPtr = WeakReference<ScriptComponent>;

    if (wasAdded)
        content->keepSubComponent (subComponent);

    juce::MessageManager::callAsync ([weakParent = WeakPtr (this), weakChild = WeakPtr (subComponent), wasAdded]
    {
        Ptr parent (weakParent.get()), child (weakChild.get());

        if (parent == nullptr || child == nullptr)
            return;

        parent->subComponentListeners.call ([&] (SubComponentListener& l)
        {
            if (wasAdded)
                l.subComponentAdded (child.get());
            else
                l.subComponentRemoved (child.get());
        });

        const juce::ReferenceCountedObjectPtr<Content> keepAlive (parent->content);
        parent = child = nullptr;
        keepAlive->deleteUnusedSubComponents();
    });
}

} // namespace orva::ScriptingApi
