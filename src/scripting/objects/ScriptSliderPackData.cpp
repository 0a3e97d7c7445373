#include "scripting/objects/ScriptSliderPackData.h"
#include "core/controller/MainController.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptSliderPackData::ScriptSliderPackData (ProcessorWithScriptingContent* owner)
    : ConstScriptingObject (owner, owner->asProcessor(), 0),
      data (&owner->getController()->getControlUndoManager(), &owner->getController()->getUIUpdater())
{
    data.setNumSliders (16);

    addFunction ("setValue", api<&ScriptSliderPackData::setValue>);
    addFunction ("setNumSliders", api<&ScriptSliderPackData::setNumSliders>);
    addFunction ("getValue", api<&ScriptSliderPackData::getValue>);
    addFunction ("getNumSliders", api<&ScriptSliderPackData::getNumSliders>);
    addFunction ("setRange", api<&ScriptSliderPackData::setRange>);
}

} // namespace orva::ScriptingObjects
