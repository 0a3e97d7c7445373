#include "scripting/engine/root/OrvaSpecialData.h"
#include "scripting/engine/root/CycleBreaker.h"

namespace orva::script
{

OrvaSpecialData::OrvaSpecialData (RootObject& r, Constant::Retired& retired) : JavascriptNamespace ("root", {}, retired), root (r) {}
OrvaSpecialData::~OrvaSpecialData()    { clear(); }

JavascriptNamespace* OrvaSpecialData::findNamespace (const juce::Identifier& name) noexcept
{
    if (name == id)
        return this;

    for (auto* ns : namespaces)
        if (ns->id == name)
            return ns;

    return nullptr;
}

ApiClass* OrvaSpecialData::findApiClass (const juce::Identifier& name) const noexcept
{
    return apiClasses[apiClassNames.indexOf (name)].get();
}

Callback* OrvaSpecialData::findCallback (const juce::Identifier& name) const noexcept
{
    for (auto* callback : callbacks)
        if (callback->callbackId == name)
            return callback;

    return nullptr;
}

void OrvaSpecialData::addValuesTo (CycleBreaker& cycles) const
{
    const auto addFrom = [&cycles] (const JavascriptNamespace& ns)
    {
        for (int i = 0; i < ns.constants.size(); ++i)
            cycles.add (ns.constants[i].get());

        for (int i = 0; i < RegisterTable::numRegisters; ++i)
            cycles.add (ns.registers[i].value.get());
    };

    addFrom (*this);

    for (auto* ns : namespaces)
        addFrom (*ns);
}

void OrvaSpecialData::clear()
{
    {
        const juce::ScopedLock lock (debugLock);
        debugRows.clear();
    }

    // Bodies go first: a function that calls itself would otherwise keep itself alive.
    const auto clearNamespace = [] (JavascriptNamespace& ns)
    {
        for (auto* function : ns.inlineFunctions)
            function->body.clear();

        ns.inlineFunctions.clear();
        ns.constants.clear();

        for (int i = 0; i < RegisterTable::numRegisters; ++i)
            ns.registers[i].value.set ({});
    };

    apiClasses.clear();
    clearNamespace (*this);

    for (auto* ns : namespaces)
        clearNamespace (*ns);

    callbacks.clear();
    globals = nullptr;
}

//==============================================================================
void OrvaSpecialData::prepareForCheck()
{
    JavascriptNamespace::prepareForCheck();

    for (auto* ns : namespaces)
        ns->prepareForCheck();
}

bool OrvaSpecialData::checkOwnReferences (ThreadData& data, const juce::Identifier& path)
{
    data.progress.showStatus ("Checking root namespace");

    if (! JavascriptNamespace::checkOwnReferences (data, path))
        return false;

    for (int i = 0; i < namespaces.size() && ! data.progress.shouldStop(); ++i)
    {
        data.progress.showProgress (static_cast<double> (i) / namespaces.size());

        if (auto* ns = namespaces.getObjectPointerUnchecked (i); ! ns->checkOwnReferences (data, ns->id))
            return false;
    }

    return ! data.progress.shouldStop();
}

} // namespace orva::script
