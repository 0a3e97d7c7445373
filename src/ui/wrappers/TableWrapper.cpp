#include "ui/wrappers/TableWrapper.h"

#include "base/variables/SharedArray.h"
#include "core/controller/MainController.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

TableWrapper::TableWrapper (ScriptContentComponent& content, Control& c, int controlIndex)
    : ScriptCreatedComponentWrapper (content, c, controlIndex), control (c), shownTable (c.getTable()),
      editor (makeComponent<TableEditor> (&content.getMainController()->getControlUndoManager(), shownTable.get()))
{
    editor.setScriptedLookAndFeel (content.getMainController()->getGlobalLookAndFeel());
    editor.setValuePopupEnabled (false);
    editor.addListener (this);
    control.getReadPositionBroadcaster().addChangeListener (this);
    initAllProperties();
}

void TableWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    switch (propertyIndex)
    {
        case PropertyIndex::processorId:
        case Index::tableIndex:             return updateConnectedTable();
        case PropertyIndex::parameterId:    return updateSnapValues();
        case Index::customColours:          return editor.setTableLookAndFeel (newValue);

        default:                            return;
    }
}

void TableWrapper::updateConnectedTable()
{
    editor.connectToLookupTableProcessor (dynamic_cast<Processor*> (control.getConnectedModule()));

    if (const auto newTable = control.getTable(); editor.getEditedTable() != newTable.get())
    {
        editor.setEditedTable (newTable.get());
        shownTable = newTable;
    }

    updateSnapValues();
}

void TableWrapper::updateSnapValues()
{
    if (const auto values = control.getSnapValues(); values.isArray())
    {
        juce::Array<float> positions;

        for (const auto& value : SharedArray (values).copy())
            positions.add ((float) value);

        editor.setSnapValues (positions);
    }
}

void TableWrapper::updateColours()
{
    editor.setColour (TableEditor::bgColour, getColour (PropertyIndex::bgColour));
    editor.setColour (TableEditor::fillColour, getColour (PropertyIndex::itemColour));
    editor.setColour (TableEditor::lineColour, getColour (PropertyIndex::itemColour2));
    editor.repaint();
}

//==============================================================================
void TableWrapper::showPointPopup (juce::Point<int> position, float index, float value)
{
    constexpr int distance = 20;

    popupPosition = position.translated (0, -distance);
    popupText = control.getPopupText (index, value).value_or (editor.getValueText (index, value));
    showValuePopup();
}

void TableWrapper::curveChanged (juce::Point<int> position, float curveValue)
{
    popupPosition = position;
    popupText = juce::String (juce::roundToInt (curveValue * 100.0f)) + "%";
    showValuePopup();
    hideValuePopupSoon();
}

} // namespace orva
