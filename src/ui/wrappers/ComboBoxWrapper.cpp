#include "ui/wrappers/ComboBoxWrapper.h"
#include "core/controller/MainController.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"
#include "ui/lookandfeel/ScriptedWidgetLookAndFeel.h"
#include "ui/wrappers/ControlFont.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

ComboBoxWrapper::ComboBoxWrapper (ScriptContentComponent& content, Control& c, int controlIndex)
    : ScriptCreatedComponentWrapper (content, c, controlIndex), control (c), box (makeComponent<OvComboBox> (c.getName().toString()))
{
    bindToAttribute (box);
    initAllProperties();
    updateValue ({});
}

void ComboBoxWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    switch (propertyIndex)
    {
        case PropertyIndex::text:               return box.setTextWhenNothingSelected (newValue.toString());
        case PropertyIndex::visible:            return updateValue ({});    // a macro may lock it
        case PropertyIndex::enabled:            box.setControlEnabled (newValue); return updateValue ({});
        case PropertyIndex::saveInPreset:       return box.setParameterMenuEnabled (newValue);
        case PropertyIndex::useUndoManager:     return box.setUseUndoManager (newValue);

        case Control::Index::items:             return updateItems();
        case Control::Index::fontName:
        case Control::Index::fontSize:
        case Control::Index::fontStyle:         return updateFont();
        default:                                return;
    }
}

void ComboBoxWrapper::updateItems()
{
    box.clear (juce::dontSendNotification);
    box.addItemList (control.getItemList(), 1);
    updateValue ({});
}

void ComboBoxWrapper::updateFont()
{
    auto* controller = getContentComponent().getMainController();
    auto look = std::make_unique<ScriptedWidgetLookAndFeel> (controller);      // a script that draws the interface also chooses its fonts
    look->comboBoxFont = getControlFont (*controller, getProperty (Control::Index::fontName).toString(),
                                         getProperty (Control::Index::fontStyle).toString(), getProperty (Control::Index::fontSize));
    box.setOwnedLookAndFeel (std::move (look));
}

} // namespace orva
