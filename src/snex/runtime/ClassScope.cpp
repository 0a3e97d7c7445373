/*
 * Sets up the scope of a class and finds its variables. A class directly in the global scope
 * stands for a whole program: it gets data and machine code of its own and answers from that data.
 * The class of a struct looks at its members first and then asks the program's class.
 */
#include "snex/runtime/ClassScope.h"

#include "snex/codegen/MachineCode.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

ClassScope::ClassScope (BaseScope& enclosing, const NamespacedIdentifier& id, StructType* type)
    : BaseScope (id, &enclosing), structType (type),
      rootData (enclosing.scopeType == ScopeType::Global ? new RootClassData() : nullptr),
      machineCode (enclosing.scopeType == ScopeType::Global ? std::make_unique<MachineCode>() : nullptr)
{
    if (enclosing.scopeType == ScopeType::Global)
    {
        auto& global = getGlobalScope();
        global.currentClassScope = this;
        global.getBufferHandler().refresh();
    }

    scopeType = ScopeType::Class;
}

// Stands here because the header merely declares MachineCode, and the unique_ptr needs the full
// type to delete it.
ClassScope::~ClassScope() = default;

Variable* ClassScope::findVariable (const NamespacedIdentifier& id)
{
    if (rootData != nullptr)
        return rootData->findVariable (id);

    // A member gets its Variable at the first request; later requests return the same object.
    for (auto* const member : members)
        if (member->symbol.id == id)
            return member;

    if (const auto* const member = structType->findMember (id))
        return members.add (new Variable ({ id, member->type }, Variable::Home::member, member->getPosition()));

    // The members of a struct around this one belong to another object.
    return getRootClassScope().findVariable (id);
}

} // namespace snex::jit
