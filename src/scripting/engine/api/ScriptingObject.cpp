#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

bool ScriptingObject::checkValidObject() const
{
    // Whoever has looked for what isn't there was told so then.
    if (! objectExists())
        return false;

    if (objectDeleted())
        reportObjectError ([this] { return getLabel() + " was deleted"; });

    return ! objectDeleted();
}

} // namespace orva
