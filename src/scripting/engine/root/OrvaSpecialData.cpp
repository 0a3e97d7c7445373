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

    const auto place = namespacePlaces.find (NameIndex::hashOf (name), [&] (int i) { return namespaces.getObjectPointerUnchecked (i)->id == name; });
    return place >= 0 ? namespaces.getObjectPointerUnchecked (place) : nullptr;
}

JavascriptNamespace& OrvaSpecialData::addNamespace (const juce::Identifier& name, const Location& definition)
{
    auto* added = namespaces.add (new JavascriptNamespace (name, definition, retiredConstants));
    namespacePlaces.add (NameIndex::hashOf (name), namespaces.size() - 1);
    return *added;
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

    apiClasses.clear();
    JavascriptNamespace::clear();

    for (auto* ns : namespaces)
        ns->clear();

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
