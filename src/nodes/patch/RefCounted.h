#pragma once

#include <atomic>
#include "nodes/patch/SoulPatchInterface.h"

namespace soul::patch
{

/** Counts the references to an object that the library may keep. */
template <typename Interface>
class RefCountHelper : public Interface
{
public:
    void addReference() noexcept final      { ++numReferences; }

    void release() noexcept final
    {
        if (--numReferences == 0)
            delete this;
    }

private:
    std::atomic<int> numReferences { 0 };
};

/** A new object as the library expects it. */
template <typename Object, typename... Args>
Object* createWithReference (Args&&... args)
{
    auto* object = new Object (std::forward<Args> (args)...);
    object->addReference();
    return object;
}

} // namespace soul::patch
