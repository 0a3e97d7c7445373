#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva
{

bool ConstScriptingObject::checkValidObject() const
{
    const auto name = [this] { return getObjectName() + " " + getInstanceName(); };

    if (! objectExists())
        reportObjectError ([&] { return name() + " does not exist."; });
    else if (objectDeleted())
        reportObjectError ([&] { return name() + " was deleted"; });
    else
        return true;

    return false;
}

} // namespace orva
