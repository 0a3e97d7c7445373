#pragma once

#include "scripting/content/components/ScriptPanel.h"
#include "ui/widgets/BorderPanel.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Shows a panel that its script paints, and the panels inside it. */
class PanelWrapper : public ScriptCreatedComponentWrapper,
                     private MouseCallbackComponent::Listener,
                     private MouseCallbackComponent::RectangleConstrainer::Listener,
                     private ScriptingApi::ScriptComponent::SubComponentListener,
                     private SafeChangeListener
{
public:
    /** @param index   -1 for a panel inside another one */
    PanelWrapper (ScriptContentComponent&, ScriptingApi::ScriptPanel&, int index);
    ~PanelWrapper() override;

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override;

private:
    void mouseCallback (const juce::var& event) override            { control.mouseCallback (event); }
    void boundsChanged (const juce::Rectangle<int>& newBounds) override;
    void subComponentAdded (ScriptComponent*) override              { updateChildPanels(); }
    void subComponentRemoved (ScriptComponent*) override            { updateChildPanels(); }
    void changeListenerCallback (SafeChangeBroadcaster*) override   { updateValue ({}); }

    void updateColours() override                                   { updateStyle(); }
    void updateStyle();
    void updateRange();
    void updateCursor();
    void updateChildPanels();
    void orderChildPanels();

    ScriptingApi::ScriptPanel& control;
    BorderPanel& panel;
    std::vector<std::unique_ptr<PanelWrapper>> childPanels;
};

} // namespace orva
