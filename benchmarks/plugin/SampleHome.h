/*
 * Makes a temporary folder the process's HOME: the folder comes first, then the variable, then the
 * link to the samples; the destructor deletes the folder with its contents.
 */
#pragma once

#include <cstdlib>
#include "core/pools/FrontendHandler.h"

namespace orva::bench
{

/** A user's folder with the samples installed. */
struct SampleHome
{
    SampleHome()
    {
        home.createDirectory();
        setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);
        FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    }

    ~SampleHome()       { home.deleteRecursively(); }

    const juce::File home = juce::File::createTempFile ("home");
};

} // namespace orva::bench
