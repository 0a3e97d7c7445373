#include "scripting/engine/root/CyclicReferenceCheckBase.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"

namespace orva::script
{

bool CyclicReferenceCheckBase::checkReferencesOfVar (ThreadData& data, const juce::var& value, const juce::Identifier& path)
{
    constexpr size_t maxDepth = 200;

    ++data.numChecked;
    const auto* id = value.isObject() ? bitsOf (value).object : nullptr;

    if (id == nullptr || data.finished.count (id) > 0)
        return true;

    for (auto& visited : data.currentPath)
    {
        if (visited.object == id)
        {
            data.cycleText = "Reference: " + visited.path + " -> " + path;
            return false;
        }
    }

    data.overflow = data.currentPath.size() >= maxDepth;

    if (data.overflow || data.progress.shouldStop())
        return false;

    data.currentPath.push_back ({ id, path });

    if (auto* object = dynamic_cast<CyclicReferenceCheckBase*> (value.getObject()))
        if (! object->checkOwnReferences (data, path))
            return false;

    if (isArray (value))
    {
        const auto elements = SharedArray (value).copy();

        for (int i = 0; i < elements.size(); ++i)
            if (! checkReferencesOfVar (data, elements.getReference (i), path + "[" + juce::String (i) + "]"))
                return false;
    }
    else if (auto* object = value.getDynamicObject())
    {
        for (auto& property : SharedProperties (*object).copy())
            if (! checkReferencesOfVar (data, property.value, path + "." + property.name))
                return false;
    }

    data.currentPath.pop_back();
    data.finished.insert (id);
    return true;
}

} // namespace orva::script
