/*
 * Takes definitions of complex variables and of structs through the passes. A struct collects its
 * members in `completeTypes`; variables then get their place in `bindNames`, either in the data of
 * the class or in the scope of a function. In `initialiseData`, members of a class receive their
 * first values, while for a function it is only tested whether a list fits. The value of a
 * function's variable is matched with its type in `checkTypes`. Each step builds on the earlier
 * ones, such as the lookup of a class variable that `bindNames` has added.
 */
#include "snex/nodes/Definitions.h"

#include "snex/nodes/VariableReference.h"
#include "snex/runtime/CppText.h"
#include "snex/types/DynType.h"
#include "snex/types/SpanType.h"
#include "snex/types/VariadicType.h"

namespace snex::jit::Operations
{

namespace
{

/** Whether all structs in a type have their members. One that is still being defined would hold itself. */
bool isComplete (const ComplexType* type)
{
    // Scalars have no complex type, and nothing in them can be unfinished.
    if (type == nullptr)
        return true;

    if (const auto* const structType = dynamic_cast<const StructType*> (type))
        return structType->finalised;

    // Goes down through nested spans: a span of spans of a struct is complete when the struct is.
    if (const auto* const span = dynamic_cast<const SpanType*> (type))
        return isComplete (span->elementType.complexType.get());

    if (const auto* const variadic = dynamic_cast<const VariadicTypeBase*> (type))
        return std::all_of (variadic->types.begin(), variadic->types.end(), isComplete);

    // Other types pass without a look at their elements, a dyn among them.
    return true;
}

} // namespace

void TypeDefinitionBase::addToClass (BaseCompiler& compiler, ClassScope& classScope, const SymbolRecord& symbol, const CodeLocation& location)
{
    // A struct has its members already.
    const auto result = classScope.rootData != nullptr ? classScope.rootData->addEntry (symbol) : juce::Result::ok();

    // Not an error: compilation goes on, and the failure shows up as a remark if text for C++ is
    // wanted.
    if (result.failed() && compiler.cppText != nullptr)
        compiler.cppText->addRemark (location, result.getErrorMessage());
}

Statement::Ptr ComplexTypeDefinition::clone() const
{
    juce::ReferenceCountedObjectPtr<ComplexTypeDefinition> copy (new ComplexTypeDefinition (location, ids, type));
    // Both nodes share the list. `variables` stays empty, so that the clone declares its own in
    // `bindNames`.
    copy->initValues = initValues;

    if (getNumChildren() > 0)
        copy->addStatement (getChild (0)->clone().get());

    return copy;
}

juce::ValueTree ComplexTypeDefinition::toValueTree() const
{
    juce::String names;

    for (const auto& id : ids)
        names << id.toString() << ",";

    auto tree = Expression::toValueTree();
    tree.setProperty ("Type", type.toString(), nullptr);
    tree.setProperty ("Ids", names, nullptr);

    if (initValues != nullptr)
        tree.setProperty ("InitValues", "{ " + initValues->toString() + "}", nullptr);

    return tree;
}

void ComplexTypeDefinition::work (BaseCompiler& compiler, BaseScope& scope)
{
    switch (compiler.getCurrentPass())
    {
        case Pass::completeTypes:
            // Has to come before the alignment, which needs the members of every struct inside.
            if (! isComplete (type.complexType.get()))
                throwError ("Can't use " + type.toString() + " before it is defined");

            type.complexType->finaliseAlignment();
            break;

        case Pass::bindNames:           layOutData (compiler, scope); break;
        case Pass::initialiseData:      initialiseData (scope); break;
        case Pass::checkTypes:          checkInitialValue (compiler, scope); break;
        default:                        break;
    }
}

void ComplexTypeDefinition::layOutData (BaseCompiler& compiler, BaseScope& scope)
{
    // In a function, the variables from an earlier run are kept; declaring them again would fail
    // as a duplicate. In a class this list stays empty.
    if (! variables.empty())
        return;

    type.complexType->finaliseAlignment();

    // Each type is held to the limit alone before sizes are added up, so the sum below stays small
    // enough not to overflow.
    if (type.getSize() > RootClassData::maxSize)
        throwError ("The variables need more than 64 MB");

    for (const auto& id : ids)
    {
        if (scope.scopeType == BaseScope::ScopeType::Class)
        {
            if (type.isRef)
                throwError ("Can't define a reference here");

            addToClass (compiler, scope.getClassScope(), { id, type }, location);

            // A member takes no memory by itself. It counts as part of the struct, wherever a
            // variable of that is defined.
            if (scope.getClassScope().structType != nullptr)
                continue;
        }
        else
        {
            auto* const owner = dynamic_cast<RegisterScope*> (scope.getScopeForSymbol (id));
            // Null stands for both failures, a name that belongs to no register scope and one that
            // can't be declared, and is caught right below.
            variables.push_back (owner != nullptr ? owner->declare ({ id, type }, Variable::Home::local) : nullptr);

            if (variables.back() == nullptr)
                throwError (id.toString() + " is already defined");
        }

        // Their first values need as much while the program is compiled. Those of a class may have the same name many times.
        compiler.sizeOfObjects += type.isRef ? 0 : type.getSize();

        // Two variables of 40 MB pass the first test one by one, but fail here at 80 MB.
        if (compiler.sizeOfObjects > RootClassData::maxSize)
            throwError ("The variables need more than 64 MB");
    }
}

void ComplexTypeDefinition::initialiseData (BaseScope& scope)
{
    const auto* const value = getExpression (0);
    const auto isInClass = scope.scopeType == BaseScope::ScopeType::Class;

    // A list that is there already wins. Without one, a missing value gives the type's default,
    // and a constant in a class becomes a list. What remains without a list is a function's
    // variable with a value, left to checkInitialValue, or a class member that has to be a view.
    if (initValues == nullptr && value == nullptr)
        initValues = type.complexType->makeDefaultInitialiserList();
    else if (initValues == nullptr && isInClass && value->isConstExpr() && type.as<DynType>() == nullptr)
        initValues = new InitialiserList (value->getConstExprValue());

    if (isInClass)
    {
        for (const auto& id : ids)
            initialiseMember (scope.getClassScope(), id);
    }
    else if (initValues != nullptr)
    {
        // Find out now whether they fit.
        juce::HeapBlock<char> memory (juce::jmax (type.getSize(), (size_t) 1), true);

        // A trial run in zeroed memory that is dropped afterwards. It has at least one byte, so
        // that a type of size 0 gets a real address too.
        if (const auto result = type.complexType->initialise (memory, initValues.get()); result.failed())
            throwError (result.getErrorMessage());
    }
}

void ComplexTypeDefinition::initialiseMember (ClassScope& classScope, const NamespacedIdentifier& id)
{
    if (initValues == nullptr)
    {
        // A view begins with a span of the same class.
        auto* const dyn = type.as<DynType>();
        const auto* const reference = dynamic_cast<const VariableReference*> (getExpression (0));

        // There is a value here, since initialiseData would have made a default list otherwise.
        // Only a dyn that refers to a variable is accepted, and not in a struct, which has no
        // `rootData` for the view to be set up in.
        if (dyn == nullptr || reference == nullptr || classScope.rootData == nullptr || ! dyn->addView (reference->getType()))
            throwError ("Can't initialise " + type.toString() + " with this value");

        // There may be another variable of that name, which came first and stays what it is.
        if (const auto& variable = *classScope.rootData->findVariable (id); variable.getType().isSameTypeAs (type))
            classScope.rootData->initView (variable, *reference->variable);
    }
    else if (classScope.structType != nullptr)
    {
        // The list is kept with the type under the short name of the member, as there is no object
        // yet to be filled.
        classScope.structType->setDefaultList (id.id, initValues);
    }
    else if (const auto result = classScope.rootData->initData ({ id, type }, *initValues); result.failed())
    {
        throwError (result.getErrorMessage());
    }
}

void ComplexTypeDefinition::checkInitialValue (BaseCompiler& compiler, BaseScope& scope)
{
    auto* const value = getExpression (0);

    // Members of a class have had their values since `initialiseData`.
    if (scope.scopeType == BaseScope::ScopeType::Class)
        return;

    if (value == nullptr)
    {
        if (type.isRef)
            throwError ("Can't use rvalues for reference parameters");

        return;
    }

    const auto valueType = value->getType();

    // Looked up with the type of the value as it was written, before any conversion below.
    if (const auto functions = type.complexType->getFunctionClass())
        overloadedAssignOp = functions->getSpecialFunction (FunctionClass::SpecialFunctionKind::Assign, type, { type, valueType });

    if (auto* const dyn = type.as<DynType>(); dyn != nullptr && ! type.isRef)
    {
        // A dyn takes no copy of the value, so no conversion is tried: the value's type has to be
        // one it can view.
        if (! dyn->addView (valueType))
            throwError ("Can't assign" + valueType.toString() + " to " + type.toString());
    }
    else if (type.isFloat4() && ! type.isRef && ! valueType.isFloat4())
    {
        // Any other value for a float4 has to be a float first, so an int 1 becomes 1.0f.
        setTypeForChild (compiler, 0, Types::Float);
    }
    else if (! overloadedAssignOp.isCallable() || type.isRef)
    {
        // Without a fitting operator, the value itself must take the variable's type. A reference
        // goes this way even if there is an operator, as it is bound and not assigned, and
        // clearing the operator keeps later steps from calling it.
        setTypeForChild (compiler, 0, type);
        overloadedAssignOp = {};
    }

    // Asks for the child again instead of using `value`, so that the one judged is the one in
    // place after setTypeForChild. A reference needs something with an address to be bound to.
    if (type.isRef && ! getExpression (0)->isPlace())
        throwError ("Can't use rvalues for reference parameters");
}

//==============================================================================
ClassStatement::ClassStatement (const CodeLocation& l, StructType& type, Ptr body) : Statement (l), structType (&type)
{
    addStatement (body.get());
}

juce::ValueTree ClassStatement::toValueTree() const
{
    auto tree = Statement::toValueTree();
    tree.setProperty ("Type", structType->toString(), nullptr);
    return tree;
}

void ClassStatement::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    // Kept for all passes, so that what one pass puts in the scope is there for the next.
    if (classScope == nullptr)
        classScope = std::make_unique<ClassScope> (scope, structType->id, structType.get());

    Statement::processChildren (compiler, *classScope);
}

void ClassStatement::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::completeTypes)
        return;

    const auto& body = *getChild (0);

    for (int i = 0; i < body.getNumChildren(); ++i)
    {
        const auto* const definition = dynamic_cast<TypeDefinitionBase*> (body.getChild (i));

        // Statements that define no variables, such as functions, add nothing to the layout.
        if (definition == nullptr)
            continue;

        const auto type = body.getChild (i)->getType();

        // The layout needs a type of known size now, before any value has been looked at.
        if (! type.isDefinite())
            throwError ("Can't use auto on member variables");

        // Members are added in the order of the source: a definition of `a` and `b` gives two
        // members of the same type, `a` first.
        for (const auto& id : definition->getInstanceIds())
            structType->addMember (id.id, type);
    }

    // Must follow the last addMember, since alignment and size depend on all members.
    structType->finaliseAlignment();
}

} // namespace snex::jit::Operations
