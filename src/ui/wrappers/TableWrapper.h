#pragma once

#include "scripting/content/components/ScriptTable.h"
#include "ui/widgets/TableEditor.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Lets the user edit the curve that a script's table refers to. */
class TableWrapper : public ScriptCreatedComponentWrapper,
                     private TableEditor::Listener,
                     private SafeChangeListener
{
public:
    using Control = ScriptingApi::ScriptTable;
    using Index = Control::Index;

    TableWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;

protected:
    juce::Point<int> getValuePopupPosition (juce::Rectangle<int> componentBounds) const override     { return componentBounds.getPosition() + popupPosition; }
    juce::String getTextForValuePopup() const override                                               { return popupText; }

private:
    void updateConnectedTable();
    void updateSnapValues();
    void updateColours() override;

    void showPointPopup (juce::Point<int> position, float index, float value);
    void pointDragStarted (juce::Point<int> position, float index, float value) override    { showPointPopup (position, index, value); }
    void pointDragged (juce::Point<int> position, float index, float value) override        { showPointPopup (position, index, value); }
    void pointDragEnded() override                                                          { hideValuePopupSoon(); }
    void curveChanged (juce::Point<int> position, float curveValue) override;

    /** The script has read its own table. */
    void changeListenerCallback (SafeChangeBroadcaster*) override                           { editor.indexChanged (control.getReadPosition()); }

    Control& control;
    std::shared_ptr<Table> shownTable;      // the widget alone doesn't keep it
    TableEditor& editor;
    juce::String popupText;
    juce::Point<int> popupPosition;
};

} // namespace orva
