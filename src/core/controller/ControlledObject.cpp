#include "core/controller/ControlledObject.h"

#include "core/controller/MainController.h"

namespace orva
{

ControlledObject::ControlledObject (MainController* c, bool registerWithController)
    : controller (c), registered (registerWithController)
{
    if (registered)
        controller->addControlledObject (this);
}

ControlledObject::~ControlledObject()
{
    if (registered && controller != nullptr)
        controller->removeControlledObject (this);
}

} // namespace orva
