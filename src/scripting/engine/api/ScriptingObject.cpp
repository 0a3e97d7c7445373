#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

bool ScriptingObject::checkValidObject() const
{
    if (! objectExists())
        reportObjectError ([this] { return getLabel() + " does not exist."; });
    else if (objectDeleted())
        reportObjectError ([this] { return getLabel() + " was deleted"; });
    else
        return true;

    return false;
}

} // namespace orva
