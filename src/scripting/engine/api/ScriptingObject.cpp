#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

bool ScriptingObject::checkValidObject() const
{
    // The script was told that nothing is there when it looked for it.
    if (! objectExists())
        return false;

    if (objectDeleted())
        reportObjectError ([this] { return getLabel() + " was deleted"; });

    return ! objectDeleted();
}

} // namespace orva
