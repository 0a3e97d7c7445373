#include "scripting/engine/nodes/Declarations.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

StatementResult VarStatement::perform (Scope& scope, juce::var*)
{
    Value newValue;
    const auto& value = initialiser.get (scope, newValue);

    if (! place.isEmpty())
        assignPlaced (place.in (scope.origins), value);
    else if (scope.frame != nullptr)
        scope.frame->setProperty (name, value);
    else
        scope.root.setProperty (name, value);

    return StatementResult::normal;
}

} // namespace orva::script
