#pragma once

#include "base/threads/WeakReference.h"
#include "core/controller/ProcessorChangeHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** Base of the panels that show one module, or one of several things in it, such as its second table.

    The layout names the module by "ProcessorId" and the thing by "Index". The panel builds its content for them, and drops it
    when the module, or one that holds it, leaves the tree. A module that isn't there leaves the panel empty.

        class LevelPanel : public PanelWithProcessorConnection
        {
        public:
            using PanelWithProcessorConnection::PanelWithProcessorConnection;

            juce::Identifier getIdentifierForBaseClass() const override             { return "Level"; }

            std::unique_ptr<juce::Component> buildConnectedContent (int) override
            {
                if (auto* synth = getConnectedModule<ModulatorSynth>())
                    return std::make_unique<LevelMeter> (synth);

                return nullptr;
            }
        };

    Contents are built after the layout has been read, so the panel's colours and its font are known then. PanelChecks.cpp says which
    modules a panel can show. */
class PanelWithProcessorConnection : public FloatingTileContent,
                                     public juce::Component,
                                     public juce::ComboBox::Listener,
                                     public Processor::DeleteListener,
                                     public ProcessorChangeHandler::Listener
{
public:
    explicit PanelWithProcessorConnection (FloatingTile* parent);
    ~PanelWithProcessorConnection() override;

    /** Shows another module; null empties the panel. Panels that need no index take -1. */
    void connectTo (Processor*, int index);

    Processor* getConnectedProcessor() const noexcept       { return connectedModule.get(); }

    /** Null as well when the module is of another type. */
    template <class ModuleType>
    ModuleType* getConnectedModule() const noexcept         { return dynamic_cast<ModuleType*> (connectedModule.get()); }

    juce::Component* getConnectedContent() const noexcept   { return content.get(); }

    //==============================================================================
    /** The type of the modules that the panel shows, for those who connect panels with each other. */
    virtual juce::Identifier getConnectableTypeId() const                   { return "unsupported"; }

    /** Makes what shows the connected module, or nothing. */
    virtual std::unique_ptr<juce::Component> buildConnectedContent (int index) = 0;

    /** The connection, or its content, has changed. */
    virtual void contentRefreshed()                                         {}

    /** The modules that a user may choose. */
    virtual void listConnectableIds (juce::StringArray& ids) const;

    /** Whether a module has several things to show. Nothing is shown then before one is chosen. */
    virtual bool showsIndexSelector() const                                 { return false; }
    virtual void listIndexNames (juce::StringArray&) const                  {}

    /** The parts of a connection beside the module and the index, to be given back when it is undone. */
    virtual juce::var getUndoExtraState() const                             { return {}; }
    virtual void restoreUndoExtraState (const juce::var&)                   {}

    //==============================================================================
    /** Connects the panel as the layout says. Panels with more to do call it when the settings that their content needs are there. */
    void settingsLoaded (const juce::var& layout) override;

    /** Panels that lay out more than the content call this first. */
    void resized() override;

    void comboBoxChanged (juce::ComboBox*) override;
    void processorDeleted (Processor*) override;
    void rebuildRequested (bool) override                   {}
    void moduleTreeChanged (Processor*, ProcessorChangeHandler::EventType) override;

private:
    class ProcessorConnection;

    Processor* findModule (const juce::String& id) const;
    void setUpSelector (juce::ComboBox&);
    void setConnectedModule (Processor*);
    void rebuildFromConnection();
    void refreshModuleList();
    void refreshIndexList();

    GlobalOrvaLookAndFeel selectorLook;
    juce::ComboBox moduleSelector, indexSelector;       ///< they follow the connection, but no panel has room for them
    int currentIndex = -1;
    WeakReference<Processor> connectedModule;     ///< the one that is shown
    WeakReference<Processor> selectedModule;      ///< the one that is chosen; shown as soon as it has an index
    std::unique_ptr<juce::Component> content;

    JUCE_DECLARE_NON_COPYABLE (PanelWithProcessorConnection)
};

} // namespace orva
