#pragma once

#include "core/pools/PoolReference.h"
#include "nodes/patch/RefCounted.h"

namespace scriptnode
{

using namespace orva;

/** A resource of the instrument, or a file on the disk, as a patch library reads it. */
class VirtualOrvaFile final : public soul::patch::RefCountHelper<soul::patch::VirtualFile>
{
public:
    VirtualOrvaFile (MainController&, const PoolHelpers::Reference&);

    bool canBeRead() const noexcept         { return stream != nullptr; }
    juce::String getFileName() const;

    soul::patch::String* getName() override;
    soul::patch::String* getAbsolutePath() override;
    soul::patch::VirtualFile* getParent() override;
    soul::patch::VirtualFile* getChildFile (const char*) override       { return nullptr; }
    int64_t getSize() override;
    int64_t getLastModificationTime() override                          { return 0; }
    int64_t read (uint64_t startPosition, void* destination, uint64_t numBytes) override;

private:
    MainController& controller;
    const PoolHelpers::Reference reference;
    std::unique_ptr<juce::InputStream> stream;      // null if there is no such resource
};

/** The folder of such a file. */
class VirtualFolder final : public soul::patch::RefCountHelper<soul::patch::VirtualFile>
{
public:
    VirtualFolder (MainController& c, const juce::File& f, FileHandlerBase::SubDirectories k) : controller (c), folder (f), kind (k) {}

    soul::patch::String* getName() override                             { return getAbsolutePath(); }
    soul::patch::String* getAbsolutePath() override;
    soul::patch::VirtualFile* getParent() override;
    soul::patch::VirtualFile* getChildFile (const char* subPath) override;
    int64_t getSize() override                                          { return -1; }
    int64_t getLastModificationTime() override                          { return 0; }
    int64_t read (uint64_t, void*, uint64_t) override                   { return 0; }

private:
    MainController& controller;
    const juce::File folder;
    const FileHandlerBase::SubDirectories kind;
};

} // namespace scriptnode
