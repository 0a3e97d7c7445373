#include "snex/library/ConsoleFunctions.h"

#include "snex/runtime/ClassScope.h"

namespace snex::jit
{

std::unique_ptr<FunctionEntry> JitCallableObject::createMemberFunction (Types::TypeId returnType, const juce::Identifier& name, const std::vector<Types::TypeId>& argumentTypes)
{
    auto function = std::make_unique<FunctionEntry>();
    function->object = this;
    function->id = classSymbol.getChildId (name);
    function->callText = "." + name + "()";
    function->returnType = returnType;

    for (const auto type : argumentTypes)
        function->args.push_back (function->makeUnnamedArgument ((int) function->args.size(), type));

    return function;
}

//==============================================================================
ConsoleFunctions::ConsoleFunctions (GlobalScope& scope) : JitCallableObject (NamespacedIdentifier ("Console")), globalScope (scope)
{
    addPrint<float> (Types::Float, "float");
    addPrint<double> (Types::Double, "double");
    addPrint<int> (Types::Integer, "integer");

    auto stopFunction = createMemberFunction (Types::Void, "stop", { Types::Integer });
    stopFunction->function = (void*) stop;
    stopFunction->setDescription ("Breaks the execution if condition is true and dumps all variables", { "condition" });
    addFunction (std::move (stopFunction));

    auto dumpFunction = createMemberFunction (Types::Void, "dump", {});
    dumpFunction->function = (void*) dump;
    dumpFunction->setDescription ("Dumps the current state of the class data", {});
    addFunction (std::move (dumpFunction));
}

template <typename Number>
void ConsoleFunctions::addPrint (Types::TypeId type, const juce::String& typeName)
{
    auto function = createMemberFunction (type, "print", { type });
    function->function = (void*) print<Number>;
    function->setDescription ("prints a " + typeName + " value to the console", { "value" });
    addFunction (std::move (function));
}

template <typename Number>
Number ConsoleFunctions::print (ConsoleFunctions* console, Number value)
{
    // When the queue is full, values are dropped.
    if (console->globalScope.hasDebugHandlers())
        console->queue.push ({ TypedValue (value), {} });

    return value;
}

void ConsoleFunctions::stop (ConsoleFunctions* console, int condition)
{
    if (condition != 0)
        console->globalScope.breakpointHandler.pause();
}

void ConsoleFunctions::dump (ConsoleFunctions* console)
{
    const auto* const scope = static_cast<ClassScope*> (console->globalScope.currentClassScope.get());

    if (scope == nullptr || ! console->globalScope.hasDebugHandlers())
        return;

    const auto& data = *scope->rootData;
    juce::String text ("Dumping root data table\n");

    for (const auto* const member : data.getMembers())
    {
        const auto& type = member->getType();
        const auto* const address = data.getData() + member->position;

        if (type.isComplex())
        {
            int indentation = 0;
            text << type.complexType->toString() << " " << member->symbol.toString() << "\n";
            type.complexType->dumpTable (text, indentation, data.getData(), address);
        }
        else
        {
            dumpItem (text, 0, member->symbol.toString(), data.getData(), address, type.getSize(), type.typeId);
        }
    }

    console->queue.push ({ {}, text });
}

void ConsoleFunctions::timerCallback()
{
    for (Output output; queue.pop (output);)
    {
        const auto& value = output.value;
        const auto text = output.text.isNotEmpty() ? output.text
                        : value.getType() == Types::Integer ? juce::String (value.toInt())
                        : value.getType() == Types::Float ? juce::String (value.toFloat()) : juce::String (value.toDouble());

        globalScope.sendToDebugHandlers (text + "\n");
    }
}

} // namespace snex::jit
