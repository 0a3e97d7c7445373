#pragma once

#include <vector>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** A snapshot of the modules below a root, the root first, each parent before its children.

    The tree is locked only while the snapshot is taken, so never take one on the audio thread or with the audio lock held.
    Modules that have gone since are skipped. */
class ProcessorSnapshot
{
public:
    explicit ProcessorSnapshot (Processor* root);

    struct Entry
    {
        WeakReference<Processor> processor;
        int depth;    // 0 for the root
    };

    const std::vector<Entry>& getEntries() const noexcept    { return entries; }

private:
    void collect (Processor*, int depth);

    std::vector<Entry> entries;
};

/** The controller's root chain as a module; none while there is no root. */
Processor* getRootProcessor (MainController*);

/** Walks the modules of one type. */
template <class ModuleType>
class Processor::Iterator
{
public:
    explicit Iterator (Processor* root) : snapshot (root) {}

    /** None at the end. */
    ModuleType* getNextProcessor()
    {
        while (next < snapshot.getEntries().size())
            if (auto* module = dynamic_cast<ModuleType*> (snapshot.getEntries()[next++].processor.get()))
                return module;

        return nullptr;
    }

    /** How far below the root the module is that was returned last. */
    int getHierarchyForCurrentProcessor() const noexcept    { return next > 0 ? snapshot.getEntries()[next - 1].depth : 0; }

private:
    const ProcessorSnapshot snapshot;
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
