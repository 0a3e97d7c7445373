#pragma once

#include "base/threads/WeakReference.h"
#include "core/controller/GlobalScriptCompileBroadcaster.h"

namespace orva
{

/** Watches the files that a script includes. Message thread only. */
class FileChangeListener
{
public:
    struct WatchedFile
    {
        ExternalScriptFile::Ptr file;
        juce::Result result = juce::Result::ok();       // of the last compilation, as far as it concerns this file
    };

    virtual ~FileChangeListener() = default;

    /** Editors call this when they have changed one of the files. */
    virtual void watchedFileChanged() = 0;

protected:
    std::vector<WatchedFile> watchedFiles;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
