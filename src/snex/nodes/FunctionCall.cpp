/*
 * Resolves a call step by step, one step in each pass. `bindNames` turns toSimd on an object into
 * a node of its own, `resolveSymbols` finds the class that has the function, and `checkTypes`
 * picks the overload that fits the arguments and puts the inlined body in place of the call if it
 * can. A call that stays gets its code address later from findFunctionPointer(). Until
 * `checkTypes`, `function` holds little more than the name and the template parameters as written;
 * then the chosen entry overwrites it.
 */
#include "snex/nodes/FunctionCall.h"

#include "snex/nodes/Access.h"
#include "snex/nodes/Function.h"
#include "snex/runtime/ClassScope.h"
#include "snex/runtime/CppText.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit::Operations
{

FunctionCall::FunctionCall (const CodeLocation& l, Expression::Ptr calledOn, const SymbolRecord& symbol, const std::vector<TemplateParameter>& templateParameters)
    : Expression (l)
{
    function.id = symbol.id;
    function.returnType = symbol.type;
    function.templateParameters = templateParameters;

    // Only what stands before the dot is kept, as child 0, since `function.id` already has the
    // name. Arguments are added after it, which getArgument() relies on when it skips the object.
    if (auto* const dot = dynamic_cast<DotOperator*> (calledOn.get()))
    {
        addStatement (&dot->getObject());
        hasObject = true;
    }
}

Statement::Ptr FunctionCall::clone() const
{
    // The constructor gets no object here, so the flag is set by hand and the object comes along
    // as the first child. `callType` and `functionClass` are left out: a copy starts unresolved
    // and has to go through `resolveSymbols` and `checkTypes` again.
    juce::ReferenceCountedObjectPtr<FunctionCall> copy (new FunctionCall (location, nullptr, { function.id, function.returnType }, function.templateParameters));
    copy->hasObject = hasObject;

    for (int i = 0; i < getNumChildren(); ++i)
        copy->addStatement (getChild (i)->clone().get());

    return copy;
}

juce::ValueTree FunctionCall::toValueTree() const
{
    // Indexed by the value of CallType, so the order must be that of the enum.
    static constexpr const char* types[] = { "Unresolved", "MemberFunction", "ExternalObjectFunction", "RootFunction", "GlobalFunction", "ApiFunction", "NativeTypeCall" };

    auto tree = Expression::toValueTree();
    tree.setProperty ("Signature", function.getSignature(), nullptr);
    tree.setProperty ("CallType", types[(int) callType], nullptr);
    return tree;
}

//==============================================================================
void FunctionCall::work (BaseCompiler& compiler, BaseScope& scope)
{
    switch (compiler.getCurrentPass())
    {
        case Pass::bindNames:
            if (static const NamespacedIdentifier toSimd ("toSimd"); hasObject && function.id == toSimd)
            {
                const Statement::Ptr cast (new CastedSimd (location, getObject()));
                replaceInParent (cast);
                // The new node hasn't been through the current pass yet, so it is processed here.
                cast->process (compiler, scope);
            }

            break;

        case Pass::resolveSymbols:
            if (callType == CallType::Unresolved)
                findFunctionClass (scope);

            break;

        case Pass::checkTypes:
            chooseFunction (compiler, scope);
            break;

        default:
            break;
    }
}

void FunctionCall::findFunctionClass (BaseScope& scope)
{
    if (! hasObject)
    {
        auto& program = *scope.getRootClassScope().rootData;
        auto& global = scope.getGlobalScope();

        // The program's own functions come first and hide those of a built-in object with the same
        // id. Such an object is found by the part of the id before the function's name.
        if (program.hasFunction (function.id))
        {
            functionClass = &program;
            callType = CallType::RootFunction;
        }
        else if (auto* const object = global.findObjectClass (function.id.getParent()); object != nullptr && object->hasFunction (function.id))
        {
            functionClass = object;
            callType = CallType::ApiFunction;
        }
        else if (const auto* const type = scope.getClassScope().structType; type != nullptr && type->id == function.id.getParent())
        {
            throwError ("A function of " + type->id.id + " can't call another one of it: write " + function.id.id + " outside of the struct and above it");
        }
        else
        {
            throwError ("Can't find function " + function.id.id);
        }
    }
    else
    {
        const auto functions = getFunctions();

        if (functions == nullptr)
            throwError ("Can't resolve function call " + function.getSignature());

        // A single name is tried as a child of the container's class. If that doesn't exist, the
        // id stays as it is, and the error comes from chooseFunction(), which then finds no
        // matches.
        if (function.id.namespaces.empty())
        {
            // The functions of containers may have single names as well.
            if (const auto id = functions->classSymbol.getChildId (function.id.id); functions->hasFunction (id))
                function.id = id;
        }

        callType = CallType::MemberFunction;
    }
}

/** The class of an object is a new one with copies of its functions each time: thousands of calls had better not keep it. */
FunctionClass::Ptr FunctionCall::getFunctions() const
{
    // Null until findFunctionClass() has run. With an object the result can be null as well, when
    // its type isn't complex.
    if (! hasObject)
        return functionClass;

    const auto type = getObject()->getType();
    return type.isComplex() ? type.complexType->getFunctionClass() : nullptr;
}

/** "Wrong argument types for function call: pow takes double, double or float, float, and gets float, int" */
static juce::String describeWrongTypes (const std::vector<FunctionEntry>& functions, const std::vector<TypeDescriptor>& given)
{
    const auto write = [] (const std::vector<TypeDescriptor>& types)
    {
        juce::StringArray texts;

        for (const auto& type : types)
            texts.add (type.withFlags (false, type.isRef).toString());

        return texts.isEmpty() ? juce::String ("nothing") : texts.joinIntoString (", ");
    };

    juce::StringArray taken;

    for (const auto& function : functions)
    {
        std::vector<TypeDescriptor> types;

        for (const auto& argument : function.args)
            types.push_back (argument.type);

        // Overloads that read the same are listed once. When no function has the name, the list is
        // empty and the message stays without details.
        taken.addIfNotAlreadyThere (write (types));
    }

    const juce::String message ("Wrong argument types for function call");
    return functions.empty() ? message : message + ": " + functions.front().id.id + " takes " + taken.joinIntoString (" or ") + ", and gets " + write (given);
}

void FunctionCall::chooseFunction (BaseCompiler& compiler, BaseScope& scope)
{
    std::vector<TypeDescriptor> types;

    for (int i = 0; i < getNumArguments(); ++i)
        types.push_back (getArgument (i).getType());

    std::vector<FunctionEntry> possibleMatches;
    // The entries are copied into the vector, so they outlast the class, which may be a temporary
    // one.
    getFunctions()->addMatchingFunctions (possibleMatches, function.id);
    // The first match wins. Of two functions with the same arguments, the later one is never
    // chosen.
    const auto match = std::find_if (possibleMatches.begin(), possibleMatches.end(), [&] (const auto& m) { return m.matchesArgumentTypes (types); });

    if (match == possibleMatches.end())
    {
        for (int i = 0; compiler.cppText != nullptr && i < getNumArguments(); ++i)
            compiler.cppText->addMisfit (getArgument (i));

        throwError (describeWrongTypes (possibleMatches, types));
    }

    // The name alone isn't enough: another overload of the caller may be called, so the signatures
    // are compared too.
    if (const auto& caller = scope.getFunctionScope()->function.data; match->isCompiled && caller.id == match->id && caller.matchesSignature (*match))
        throwError ("A function can't call itself");

    if (match->isCompiled && match->returnType.isComplex())
        throwError ("Can't call a function that returns an object");

    for (int i = 0; i < getNumArguments(); ++i)
    {
        if (! match->args[(size_t) i].type.isRef)
            continue;

        // An element is refused even if it is a place, which is why this is asked before
        // isPlace().
        if (dynamic_cast<Subscript*> (&getArgument (i)) != nullptr)
            throwError ("Can't use an element for a reference parameter: copy it into a variable, and back after the call");

        if (! getArgument (i).isPlace())
            throwError ("Can't use rvalues for reference parameters");

        if (compiler.cppText != nullptr)
            compiler.cppText->addWrite (&getArgument (i), &getArgument (i));    // the function may give it any value
    }

    // An inliner may decline, for instance when the body is too large. Then the call goes on below
    // like any other.
    if (match->inliner != nullptr && match->inliner->highLevelInliner != nullptr && inlineCall (compiler, scope, *match))
    {
        function = std::move (*match);      // for those who know the call as it was written
        return;
    }

    // Saved first, because the assignment overwrites them. Parameters written at the call win over
    // those of the entry; without any, the entry keeps its own.
    auto templateParameters = std::move (function.templateParameters);
    function = std::move (*match);

    if (! templateParameters.empty())
        function.templateParameters = std::move (templateParameters);
}

/** @returns false when the call stays */
bool FunctionCall::inlineCall (BaseCompiler& compiler, BaseScope& scope, const FunctionEntry& match)
{
    SyntaxTreeInlineData data (compiler, *this);
    data.templateParameters = function.templateParameters;

    if (const auto* const block = findParent<ScopeStatementBase>())
        data.path = block->path;

    const auto inliner = match.inliner;

    if (const auto result = inliner->process (data); result.failed())
        throwError (result.getErrorMessage());

    if (data.target == nullptr)
        return false;

    replaceInParent (data.target);

    // The new nodes take the call's place in the middle of `checkTypes`, so they have to catch up
    // with the earlier passes first. Cloned calls among them are unresolved again and can be
    // inlined in turn.
    for (const auto pass : { Pass::bindNames, Pass::initialiseData, Pass::resolveSymbols, Pass::checkTypes })
    {
        const BaseCompiler::ScopedPass current (compiler, pass);
        data.target->process (compiler, scope);
    }

    return true;
}

void FunctionCall::findFunctionPointer()
{
    // A function that isn't compiled but has an inliner needs no address. A compiled one does even
    // with an inliner, since inlining may have been declined.
    if (function.function != nullptr || (! function.isCompiled && function.inliner != nullptr))
        return;

    const auto functions = getFunctions();

    if (functions == nullptr)
        throwError ("Can't resolve function class");

    if (! functions->fillJitFunctionPointer (function))
        throwError ("Can't find function pointer to JIT function " + function.id.toString());
}

} // namespace snex::jit::Operations
