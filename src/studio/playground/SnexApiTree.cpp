#include "studio/playground/SnexApiTree.h"

#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

static juce::String getArguments (const FunctionEntry& function, bool leavesOutBlocks)
{
    juce::StringArray arguments;

    for (const auto& argument : function.args)
    {
        // The functions of a buffer are called on it
        if (leavesOutBlocks && argument.type.typeId == Types::Block)
            continue;

        const auto type = Types::getTypeName (argument.type.isComplex() ? Types::Pointer : argument.type.typeId);
        arguments.add ((type + " " + (argument.id.isValid() ? argument.id.id.toString() : juce::String())).trimEnd());
    }

    return "(" + arguments.joinIntoString (", ") + ")";
}

static juce::ValueTree describe (const FunctionClass& functionClass)
{
    juce::ValueTree tree (functionClass.getObjectName());

    for (const auto& function : functionClass.functions)
        tree.appendChild ({ "method", { { "name", function->id.id.toString() },
                                        { "arguments", getArguments (*function, functionClass.classSymbol.toString() == "Block") },
                                        { "returnType", function->returnType.toString() },
                                        { "description", function->description },
                                        { "typenumber", static_cast<int> (function->returnType.isComplex() ? Types::Pointer : function->returnType.typeId) } } }, nullptr);

    return tree;
}

juce::ValueTree createSnexApiTree (const JitObject& object)
{
    if (! object)
        return {};

    juce::ValueTree tree ("Api");

    for (const auto* functionClass : object->getData().subClasses)
        if (functionClass->getObjectName().isValid())
            tree.appendChild (describe (*functionClass), nullptr);

    for (const auto* name : { "Math", "Console" })
        if (const auto* functionClass = object->classScope.getGlobalScope().findObjectClass (NamespacedIdentifier (name)))
            tree.appendChild (describe (*functionClass), nullptr);

    return tree;
}

} // namespace snex::jit
