#include "ui/panels/processor/PanelWithProcessorConnection.h"

#include "base/data/UndoStep.h"
#include "scripting/content/components/PanelChecks.h"
#include "ui/lookandfeel/WidgetColourIds.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** The step from one connection to another. */
class PanelWithProcessorConnection::ProcessorConnection : public UndoStep
{
public:
    ProcessorConnection (PanelWithProcessorConnection& p, Processor* module, int index)
        : panel (&p), oldModule (p.connectedModule), newModule (module), oldIndex (p.currentIndex), newIndex (index),
          extraState (p.getUndoExtraState())
    {
    }

private:
    void go (Way way) override
    {
        if (panel == nullptr)
            return;

        panel->currentIndex = way == Way::forward ? newIndex : oldIndex;
        panel->setConnectedModule (way == Way::forward ? newModule : oldModule);
        panel->rebuildFromConnection();

        if (way == Way::back)
            panel->restoreUndoExtraState (extraState);
    }

    const juce::Component::SafePointer<PanelWithProcessorConnection> panel;
    const WeakReference<Processor> oldModule, newModule;
    const int oldIndex, newIndex;
    const juce::var extraState;
};

//==============================================================================
PanelWithProcessorConnection::PanelWithProcessorConnection (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xff333333));
    addSetting ("ProcessorId", "", [this] { return juce::var (selectedModule != nullptr ? selectedModule->getId() : juce::String()); });
    addSetting ("Index", -1, [this] { return juce::var (currentIndex); });
    setUpSelector (moduleSelector);
    setUpSelector (indexSelector);
}

PanelWithProcessorConnection::~PanelWithProcessorConnection() = default;

void PanelWithProcessorConnection::setUpSelector (juce::ComboBox& selector)
{
    WidgetColourIds::setDefaults (selector);

    for (const auto id : { WidgetColourIds::itemColourId, WidgetColourIds::itemColour2Id, WidgetColourIds::bgColourId })
        selector.setColour (id, juce::Colours::transparentBlack);

    selector.setTextWhenNothingSelected ("Disconnected");
    selector.setLookAndFeel (&selectorLook);
    selector.addListener (this);
    addChildComponent (selector);
}

//==============================================================================
void PanelWithProcessorConnection::connectTo (Processor* module, int index)
{
    ProcessorConnection (*this, module, index).perform();
    refreshIndexList();

    if (index != -1)
        indexSelector.setSelectedId (index + 2, juce::dontSendNotification);
}

void PanelWithProcessorConnection::setConnectedModule (Processor* module)
{
    if (connectedModule != nullptr)
        connectedModule->removeDeleteListener (this);

    connectedModule = selectedModule = module;
}

void PanelWithProcessorConnection::rebuildFromConnection()
{
    if (selectedModule != nullptr)
        moduleSelector.setText (selectedModule->getId(), juce::dontSendNotification);
    else
        moduleSelector.setSelectedId (1, juce::dontSendNotification);

    indexSelector.setSelectedId (currentIndex + 2, juce::dontSendNotification);

    if (connectedModule != nullptr && ! (showsIndexSelector() && currentIndex == -1))
    {
        connectedModule->addDeleteListener (this);
        content = buildConnectedContent (currentIndex);

        if (content != nullptr)
            addAndMakeVisible (*content);
    }
    else
    {
        content.reset();
    }

    setDynamicTitle ({});
    setDynamicTitle (connectedModule != nullptr ? getBestTitle() + ": " + connectedModule->getId() : getBestTitle());

    if (auto* tile = getParentTile())
        tile->repaint();

    resized();
    repaint();
    contentRefreshed();
}

void PanelWithProcessorConnection::resized()
{
    if (content != nullptr)
        content->setBounds (getPanelBounds());
}

//==============================================================================
Processor* PanelWithProcessorConnection::findModule (const juce::String& id) const
{
    auto* root = getRootProcessor (getMainController());
    return root != nullptr && id.isNotEmpty() ? Processor::findProcessorWithId (root, id) : nullptr;
}

void PanelWithProcessorConnection::listConnectableIds (juce::StringArray& ids) const
{
    for (TypedProcessorList<Processor> modules (getRootProcessor (getMainController())); const auto* module = modules.getNextProcessor();)
        if (PanelChecks::canShow (getIdentifierForBaseClass().toString(), *module))
            ids.add (module->getId());
}

/** "Disconnect" has the id 1, and the texts follow. The chosen one stays chosen. */
static void fillSelector (juce::ComboBox& selector, const juce::StringArray& texts)
{
    const auto chosen = selector.getText();

    selector.clear (juce::dontSendNotification);
    selector.addItem ("Disconnect", 1);
    selector.addItemList (texts, 2);

    if (const auto index = texts.indexOf (chosen); index >= 0)
        selector.setSelectedId (index + 2, juce::dontSendNotification);
}

void PanelWithProcessorConnection::refreshModuleList()
{
    juce::StringArray ids;
    listConnectableIds (ids);
    fillSelector (moduleSelector, ids);
}

void PanelWithProcessorConnection::refreshIndexList()
{
    juce::StringArray names;
    listIndexNames (names);
    fillSelector (indexSelector, names);
}

void PanelWithProcessorConnection::comboBoxChanged (juce::ComboBox* selector)
{
    const auto isDisconnect = selector->getSelectedId() == 1;

    if (selector == &moduleSelector)
    {
        indexSelector.clear (juce::dontSendNotification);
        currentIndex = -1;

        if (isDisconnect)
        {
            setConnectedModule (nullptr);
            rebuildFromConnection();
            return;
        }

        selectedModule = findModule (moduleSelector.getText());
        connectTo (selectedModule, showsIndexSelector() ? 0 : -1);
    }
    else if (selector == &indexSelector)
    {
        if (! isDisconnect)
            return connectTo (selectedModule, indexSelector.getSelectedId() - 2);

        currentIndex = -1;
        rebuildFromConnection();
    }
}

void PanelWithProcessorConnection::processorDeleted (Processor*)
{
    connectTo (nullptr, -1);
}

void PanelWithProcessorConnection::moduleTreeChanged (Processor* module, ProcessorChangeHandler::EventType type)
{
    using Type = ProcessorChangeHandler::EventType;

    if (type == Type::PresetCleared || type == Type::ProcessorBypassed
         || (type == Type::ProcessorRenamed && selectedModule != nullptr && selectedModule != module))
        return;

    const auto chosen = moduleSelector.getSelectedId();
    refreshModuleList();

    if (type == Type::ProcessorRenamed)
        moduleSelector.setSelectedId (chosen, juce::dontSendNotification);
}

void PanelWithProcessorConnection::settingsLoaded (const juce::var& layout)
{
    // Without an index it is the first, as when a user chooses the module.
    const auto index = layout.hasProperty ("Index") || ! showsIndexSelector() ? getPropertyWithDefault (layout, "Index") : juce::var (0);

    if (auto* module = findModule (getPropertyWithDefault (layout, "ProcessorId").toString()))
        connectTo (module, index);
    else if (connectedModule != nullptr)
        connectTo (nullptr, -1);
}

} // namespace orva
