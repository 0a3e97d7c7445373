#pragma once

#include <juce_core/juce_core.h>
#include "nodes/patch/SoulPatchInterface.h"

namespace scriptnode
{

/** The patch library on the desktop of whoever makes instruments. One for all nodes: share it with a juce::SharedResourcePointer. */
class LibraryHolder
{
public:
    using CreatePatch = soul::patch::Patch* (*) (soul::patch::VirtualFile*, void*);

    static juce::File getNamedFile();

    /** Loads it if need be. Null when there is none of the right version. */
    CreatePatch getCreateFunction();

private:
    juce::CriticalSection lock;
    juce::DynamicLibrary library;
    CreatePatch create = nullptr;
};

} // namespace scriptnode
