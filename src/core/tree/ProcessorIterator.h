#pragma once

#include <functional>
#include <vector>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** Calls the function with each module below a root, the root first, each parent before its children, and how far below the root it is.
    The tree is locked meanwhile. */
void forEachProcessor (Processor* root, const std::function<void (Processor&, int depth)>&);

/** The controller's root chain as a module; none while there is no root. */
Processor* getRootProcessor (MainController*);

/** Walks the modules of one type. The tree is locked only while they are collected, so never begin on the audio thread or with the audio
    lock held. Modules that have gone since are skipped. */
template <class ModuleType>
class Processor::Iterator
{
public:
    explicit Iterator (Processor* root)
    {
        forEachProcessor (root, [this] (Processor& p, int depth)
        {
            if (auto* module = dynamic_cast<ModuleType*> (&p))
                entries.push_back ({ &p, module, depth });
        });
    }

    /** None at the end. */
    ModuleType* getNextProcessor()
    {
        while (next < entries.size())
            if (const auto& entry = entries[next++]; entry.processor != nullptr)
                return entry.module;

        return nullptr;
    }

    /** How far below the root the module is that was returned last. */
    int getHierarchyForCurrentProcessor() const noexcept    { return next > 0 ? entries[next - 1].depth : 0; }

private:
    struct Entry
    {
        WeakReference<Processor> processor;
        ModuleType* module;
        int depth;
    };

    std::vector<Entry> entries;
    size_t next = 0;
};

/** The modules of one type, in the order of the tree; also for types that are no processors themselves. */
template <class ModuleType>
using TypedProcessorList = Processor::Iterator<ModuleType>;

/** The first of them below the controller's root chain, or none. */
template <class ModuleType>
ModuleType* findFirstProcessorOfType (MainController* controller)
{
    return TypedProcessorList<ModuleType> (getRootProcessor (controller)).getNextProcessor();
}

} // namespace orva
