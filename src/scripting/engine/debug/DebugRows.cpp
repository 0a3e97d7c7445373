#include "scripting/engine/debug/DebugRows.h"
#include "scripting/engine/debug/DebugableObjectInformation.h"
#include "scripting/engine/debug/DynamicObjectDebugInformation.h"
#include "scripting/engine/debug/FixedVarPointerInformation.h"
#include "scripting/engine/debug/ManualObjects.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

namespace
{
    using Rows = std::vector<std::unique_ptr<DebugInformationBase>>;

    enum RowType { registerRow = 0, variableRow = 1, constantRow = 2, inlineFunctionRow = 3, globalRow = 4, callbackRow = 5, apiRow = 6, namespaceRow = 8 };

    /** Root variables that every script has. */
    bool isHidden (const juce::Identifier& name)
    {
        static const juce::StringArray debugHiddenNames { "exec", "eval", "trace", "charToInt", "parseInt", "typeof", "Object", "Math", "JSON",
                                                          "Integer", "Content", "SynthParameters", "Engine", "Synth", "Sampler", "Globals", "include" };
        return debugHiddenNames.contains (name.toString());
    }

    void addConstants (Rows& rows, const JavascriptNamespace& ns, const juce::String& prefix)
    {
        for (int i = 0; i < ns.constants.size(); ++i)
        {
            auto& constant = ns.constants[i];
            rows.push_back (std::make_unique<FixedVarPointerInformation> (constantRow, [&constant, &retired = ns.retiredConstants] { return constant.getCopy (retired); },
                                                                          constant.name, prefix, ns.constantLocations[i]));
        }
    }

    void addRegisters (Rows& rows, const JavascriptNamespace& ns, const juce::String& prefix)
    {
        for (int i = 0; i < ns.registers.countUsedRegisters(); ++i)
        {
            auto& slot = ns.registers[i];
            rows.push_back (std::make_unique<FixedVarPointerInformation> (registerRow, [&slot] { return slot.value.get(); },
                                                                          slot.name, prefix, ns.registerLocations[i]));
        }
    }

    void addInlineFunctions (Rows& rows, const JavascriptNamespace& ns, const juce::String& prefix)
    {
        for (auto* function : ns.inlineFunctions)
            rows.push_back (std::make_unique<DebugableObjectInformation> (inlineFunctionRow, *function, function->name, prefix));
    }

    void addVariables (Rows& rows, RowType type, VariableObject& object)
    {
        for (int i = 0; i < object.getVariables().size(); ++i)
            if (auto& name = object.getVariables()[i].name; type != variableRow || ! isHidden (name))
                rows.push_back (std::make_unique<DynamicObjectDebugInformation> (type, &object, name));
    }
}

Rows createDebugRows (RootObject& root)
{
    auto& data = root.specialData;
    Rows rows;

    addConstants (rows, data, {});
    addRegisters (rows, data, {});

    for (auto* apiClass : data.apiClasses)
        rows.push_back (std::make_unique<DebugableObjectInformation> (apiRow, *apiClass, apiClass->getObjectName()));

    if (data.globals != nullptr)
        addVariables (rows, globalRow, *data.globals);

    addVariables (rows, variableRow, root);

    for (auto* ns : data.namespaces)
    {
        const auto prefix = ns->id.toString();
        rows.push_back (std::make_unique<DebugableObjectInformation> (namespaceRow, *ns, ns->id));
        addRegisters (rows, *ns, prefix);
        addInlineFunctions (rows, *ns, prefix);
        addConstants (rows, *ns, prefix);
    }

    addInlineFunctions (rows, data, {});

    for (auto* callback : data.callbacks)
        if (callback->hasBody())
            rows.push_back (std::make_unique<DebugableObjectInformation> (callbackRow, *callback, callback->callbackId));

    rows.push_back (std::make_unique<ManualDebugObject::Holder> (std::make_unique<ManualGraphicsObject>()));
    rows.push_back (std::make_unique<ManualDebugObject::Holder> (std::make_unique<ManualEventObject>()));
    return rows;
}

} // namespace orva::script
