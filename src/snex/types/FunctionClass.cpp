/*
 * Keeps functions and constants under one class name and finds them by their full names, here or
 * in sub-classes. Several functions may share a name: addMatchingFunctions() gathers copies of
 * them, from which getSpecialFunction() and fillJitFunctionPointer() pick one by its types. The
 * debug methods at the end cover the class's own entries and leave sub-classes out.
 */
#include "snex/types/FunctionClass.h"

#include "base/debug/SettableDebugInfo.h"

namespace snex::jit
{

namespace
{

juce::String getSpecialFunctionName (FunctionClass::SpecialFunctionKind kind)
{
    switch (kind)
    {
        case FunctionClass::SpecialFunctionKind::Assign:        return "operator=";
        case FunctionClass::SpecialFunctionKind::TypeCast:      return "type_cast";
        case FunctionClass::SpecialFunctionKind::Subscript:     return "operator[]";
    }

    return {};
}

} // namespace

FunctionClass::FunctionClass (const NamespacedIdentifier& classId) : classSymbol (classId)
{
}

FunctionClass::~FunctionClass() = default;

void FunctionClass::addFunction (std::unique_ptr<FunctionEntry> function)
{
    // In a class called Math, a function "sin" becomes Math::sin. An id that already has a path is
    // kept, even if the path is that of another class.
    if (function->id.namespaces.empty())
        function->id = classSymbol.getChildId (function->id.id);

    functions.push_back (std::move (function));
}

// The reference stays valid when more functions are added, because the vector holds pointers and
// the entry itself doesn't move. The caller fills in types and code afterwards.
FunctionEntry& FunctionClass::createSpecialFunction (SpecialFunctionKind kind)
{
    auto function = std::make_unique<FunctionEntry>();
    function->id = classSymbol.getChildId (getSpecialFunctionName (kind));
    addFunction (std::move (function));
    return *functions.back();
}

void FunctionClass::addSubClass (Ptr subClass)
{
    subClasses.add (std::move (subClass));
}

void FunctionClass::addConstant (const juce::Identifier& id, const TypedValue& value)
{
    constants.push_back ({ id, value });
}

//==============================================================================
bool FunctionClass::hasFunction (const NamespacedIdentifier& id) const
{
    // The class name counts even when the class has no functions, so true doesn't promise that
    // addMatchingFunctions() finds something.
    if (id == classSymbol)
        return true;

    if (id.isChildOf (classSymbol))
        for (const auto& function : functions)
            if (function->id == id)
                return true;

    for (const auto* const subClass : subClasses)
        if (subClass->hasFunction (id))
            return true;

    return false;
}

void FunctionClass::addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier& id) const
{
    // An id directly below this class is looked up here alone; other ids go down to the
    // sub-classes. Math::sin asked of a class with an empty name takes the second way, as its
    // parent is Math. Matches are appended, so what the vector already holds stays.
    if (id.isChildOf (classSymbol))
    {
        for (const auto& function : functions)
            if (function->id == id)
                matches.push_back (*function);
    }
    else
    {
        for (const auto* const subClass : subClasses)
            subClass->addMatchingFunctions (matches, id);
    }
}

FunctionEntry FunctionClass::getSpecialFunction (SpecialFunctionKind kind, const TypeDescriptor& returnType, const std::vector<TypeDescriptor>& argumentTypes) const
{
    std::vector<FunctionEntry> candidates;
    const auto name = getSpecialFunctionName (kind);

    // A kind without a name leaves the candidates empty, which ends in the empty function below.
    if (name.isNotEmpty())
        addMatchingFunctions (candidates, classSymbol.getChildId (name));

    // The first match wins, so the order in which overloads were added decides between equals.
    // Candidates are local copies and can be moved from without harm to the class.
    for (auto& candidate : candidates)
        if (candidate.returnType.isSameTypeAs (returnType) && candidate.matchesArgumentTypes (argumentTypes))
            return std::move (candidate);

    return {};
}

TypedValue FunctionClass::getConstantValue (const NamespacedIdentifier& id) const
{
    if (id.isChildOf (classSymbol))
        for (const auto& constant : constants)
            if (constant.id == id.id)
                return constant.value;

    // A void value means "not found", so the search goes on to the next sub-class. hasConstant()
    // relies on the same convention.
    for (const auto* const subClass : subClasses)
        if (const auto value = subClass->getConstantValue (id); ! value.isVoid())
            return value;

    return {};
}

bool FunctionClass::fillJitFunctionPointer (FunctionEntry& target) const
{
    std::vector<FunctionEntry> matches;
    addMatchingFunctions (matches, target.id);

    for (const auto& match : matches)
    {
        // Return types are not compared. The first function with the same argument types ends the
        // search: its fields are copied even if it has no code yet, and the result is then false.
        // Other fields of the target, such as its inliner, stay as they are.
        if (match.matchesSignature (target, false))
        {
            target.function = match.function;
            target.object = match.object;
            target.isCompiled = match.isCompiled;
            target.numSteps = match.numSteps;
            target.numBlockLoops = match.numBlockLoops;
            return match.function != nullptr;
        }
    }

    return false;
}

//==============================================================================
juce::Identifier FunctionClass::getObjectName() const
{
    const auto name = classSymbol.toString();
    // A juce::Identifier must not be made from an empty string, so a class without a name gets the
    // null identifier.
    return name.isEmpty() ? juce::Identifier() : juce::Identifier (name);
}

std::unique_ptr<orva::DebugInformationBase> FunctionClass::getDebugInformationForProperty (const juce::Identifier& id)
{
    for (const auto& constant : constants)
    {
        if (constant.id == id)
        {
            auto row = std::make_unique<orva::SettableDebugInfo>();
            row->type = 9003;
            row->name = row->codeToInsert = getInstanceName().toString() + "." + id;
            row->typeValue = Types::getTypeName (constant.value.getType());
            row->value = constant.value.toString();
            row->dataType = row->category = "Constant";
            return row;
        }
    }

    return nullptr;
}

void FunctionClass::getAllFunctionNames (juce::Array<juce::Identifier>& names) const
{
    // Overloads share one entry in the list: two functions called "max" give one name.
    for (const auto& function : functions)
        names.addIfNotAlreadyThere (function->id.id);
}

void FunctionClass::getAllConstantNames (juce::Array<juce::Identifier>& names) const
{
    // The order is that of `constants`, so a name's position in an array that started empty is the
    // index for getConstantValue (int).
    for (const auto& constant : constants)
        names.add (constant.id);
}

juce::var FunctionClass::getConstantValue (int index) const
{
    return juce::isPositiveAndBelow (index, constants.size()) ? constants[(size_t) index].value.toDouble() : 0.0;
}

} // namespace snex::jit
