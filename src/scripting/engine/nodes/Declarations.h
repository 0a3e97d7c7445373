#pragma once

#include "scripting/engine/nodes/References.h"
#include "scripting/engine/root/ConstantStore.h"

namespace orva::script
{

/** var name = value. The other declarations are assignments to the place that the parser gives their name. */
class VarStatement final : public Statement
{
public:
    VarStatement (const CodeLocation& l, std::unique_ptr<UnqualifiedName> n, ExpPtr i)
        : Statement (l), name (std::move (n)), initialiser (std::move (i)) {}

    StatementResult perform (Scope& scope, juce::var*) override
    {
        Value value;
        name->define (scope, initialiser.get (scope, value));
        return StatementResult::normal;
    }

private:
    const std::unique_ptr<UnqualifiedName> name;
    const Operand initialiser;
};

/** const var name = value */
class ConstVarStatement final : public Statement
{
public:
    ConstVarStatement (const CodeLocation& l, Constant& c, Constant::Retired& r, ExpPtr i)
        : Statement (l), constant (c), retired (r), initialiser (std::move (i)) {}

    StatementResult perform (Scope& scope, juce::var*) override
    {
        Value value;
        constant.set (initialiser.get (scope, value), retired);
        return StatementResult::normal;
    }

private:
    Constant& constant;
    Constant::Retired& retired;
    const Operand initialiser;
};

} // namespace orva::script
