#include "core/controller/ControlSelection.h"
#include "core/controller/MainController.h"
#include "scripting/content/ComponentRegistry.h"
#include "scripting/content/Content.h"

namespace orva::ScriptingApi
{

Content::ScopedTreeAccess::ScopedTreeAccess (const Content& content) : lock (content.treeLock)
{
    for (auto* component : content.getComponents())
        component->properties.save();
}

void Content::setContentProperties (const juce::ValueTree& newProperties, bool shouldRebuild)
{
    clearScriptReferences();

    {
        const juce::ScopedLock sl (treeLock);
        contentProperties = newProperties;
        nodes = std::make_unique<ComponentNodes> (contentProperties);
        propertiesBeforeScript = {};
        setWatcherActive (true);
    }

    removeAllComponents();

    if (shouldRebuild)
        rebuildFromValueTree();
}

void Content::rebuildFromValueTree()
{
    if (isRebuilding.exchange (true))
        return;

    const juce::ScopeGuard whenDone { [this] { isRebuilding = false; } };
    const auto values = exportAsValueTree();
    makeComponentsAnew();
    restoreFromValueTree (values);
    sendRebuildMessage();
}

void Content::makeComponentsAnew()
{
    juce::ValueTree description;

    {
        const ScopedTreeAccess access (*this);
        description = contentProperties.createCopy();
    }

    clearScriptReferences();
    removeAllComponents();
    addComponentsFromValueTree (description);
}

void Content::forgetLastRun()
{
    const auto isFirstRun = [this]
    {
        const ScopedTreeAccess access (*this);

        if (! propertiesBeforeScript.isValid())
        {
            propertiesBeforeScript = contentProperties.createCopy();
            return true;
        }

        contentProperties.copyPropertiesAndChildrenFrom (propertiesBeforeScript, nullptr);
        return false;
    }();

    if (isFirstRun)
        return;

    makeComponentsAnew();
    setSize (defaultWidth, defaultHeight);

    for (auto* text : { &contentName, &contentTooltip, &valuePopupData })
        text->set ({});
}

void Content::addComponentsFromValueTree (const juce::ValueTree& node)
{
    if (node.hasType (TreeTypes::Component))
    {
        const auto type = node[PropertyIds::type].toString(), name = node[PropertyIds::id].toString();
        const auto create = type.isNotEmpty() ? ComponentRegistry::find (type) : nullptr;

        if (create == nullptr)
            return;

        const ScriptComponent::Ptr component (create (*this, name.isNotEmpty() ? juce::Identifier (name) : juce::Identifier(),
                                                      node[PropertyIds::x], node[PropertyIds::y]));
        juce::DynamicObject::Ptr stored (new juce::DynamicObject());
        stored->setProperty (PropertyIds::parentComponent, node.getParent()[PropertyIds::id].toString());

        for (int i = 0; i < node.getNumProperties(); ++i)
        {
            const auto id = node.getPropertyName (i);
            stored->setProperty (id, component->properties.clean (component->properties.indexOf (id), node[id]));
        }

        appendComponent (component.get());
        component->setPropertiesFromJSON (stored.get());
        component->properties.clearScriptedMarks();
    }

    for (const auto& child : node)
        addComponentsFromValueTree (child);
}

//==============================================================================
void Content::sendRebuildMessage()
{
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        rebuildBroadcaster.handleAsyncUpdate();
    else
        rebuildBroadcaster.triggerAsyncUpdate();
}

void Content::RebuildBroadcaster::handleAsyncUpdate()
{
    const Ptr keepAlive (&content);
    content.controller->getControlSelection().clear();
    content.rebuildListeners.call ([] (RebuildListener& l) { l.contentWasRebuilt(); });

    // The widgets have let go of the old controls. A script that runs may be using them: then they wait for the next change.
    if (const LockHelpers::TryLock scriptLock (*content.controller, LockHelpers::Type::ScriptLock); scriptLock.isLocked())
    {
        decltype (content.removedComponents) toRelease;
        const juce::ScopedLock sl (content.treeLock);
        toRelease.swap (content.removedComponents);
    }

    content.deleteUnusedSubComponents();
}

} // namespace orva::ScriptingApi
