#include "scripting/engine/root/JavascriptNamespace.h"

namespace orva::script
{

JavascriptNamespace::JavascriptNamespace (const juce::Identifier& name, const Location& definition, Constant::Retired& retired)
    : id (name), definitionLocation (definition), retiredConstants (retired)
{
}

InlineFunction::Object* JavascriptNamespace::findInlineFunction (const juce::Identifier& name) const noexcept
{
    for (auto* function : inlineFunctions)
        if (function->name == name)
            return function;

    return nullptr;
}

void JavascriptNamespace::prepareForCheck()
{
    const auto prepare = [] (const juce::var& value)
    {
        if (auto* object = dynamic_cast<CyclicReferenceCheckBase*> (value.getObject()))
            object->prepareForCheck();
    };

    for (int i = 0; i < registers.countUsedRegisters(); ++i)
        prepare (registers[i].value.get());

    for (int i = 0; i < constants.size(); ++i)
        prepare (constants[i].getCopy (retiredConstants));

    for (auto* function : inlineFunctions)
        function->prepareForCheck();
}

bool JavascriptNamespace::checkOwnReferences (ThreadData& data, const juce::Identifier& path)
{
    const auto check = [&] (const juce::var& value, const juce::Identifier& name)
    {
        return checkReferencesOfVar (data, value, id + "." + name) && ! data.progress.shouldStop();
    };

    data.progress.showStatus ("Checking namespace " + path);

    for (int i = 0; i < constants.size(); ++i)
        if (! check (constants[i].getCopy (retiredConstants), constants[i].name))
            return false;

    for (int i = 0; i < registers.countUsedRegisters(); ++i)
        if (! check (registers[i].value.get(), registers[i].name))
            return false;

    for (auto* function : inlineFunctions)
        if (! function->checkOwnReferences (data, function->name) || data.progress.shouldStop())
            return false;

    return true;
}

} // namespace orva::script
