/*
 * Opens the library file and hands out its create function once the library has reported the
 * expected version.
 */
#include "nodes/patch/LibraryHolder.h"
#include "base/system/LibraryFile.h"

namespace scriptnode
{

juce::File LibraryHolder::getNamedFile()
{
    return juce::File::getSpecialLocation (juce::File::userDesktopDirectory).getChildFile ("SOUL_PatchLoader.dylib");
}

LibraryHolder::CreatePatch LibraryHolder::getCreateFunction()
{
    const juce::ScopedLock sl (lock);

    // Set only after the version check, so the library is open as long as this isn't null.
    if (create != nullptr)
        return create;

    const auto named = getNamedFile(), file = named.existsAsFile() ? named : named.withFileExtension ("so");

    if (! orva::openLibraryFile (library, file))
        return nullptr;

    const auto getVersion = reinterpret_cast<int (*)()> (library.getFunction ("getSOULPatchLibraryVersion"));

    if (getVersion != nullptr && getVersion() == soul::patch::libraryVersion)
        create = reinterpret_cast<CreatePatch> (library.getFunction ("createSOULPatchBundle"));

    // Closed again, so that the next call starts afresh, perhaps with another file.
    if (create == nullptr)
        library.close();

    return create;
}

} // namespace scriptnode
