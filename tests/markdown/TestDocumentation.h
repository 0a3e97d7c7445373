#pragma once

#include "markdown/database/FolderDocumentation.h"
#include "tests/support/TestHome.h"

namespace orva::test
{

/** The pages in tests/markdown/pages. Their cache folder is empty. */
struct TestDocumentation : public FolderDocumentation
{
    TestDocumentation() : FolderDocumentation (testFile ("markdown/pages"), testHome().getChildFile ("Documentation")) {}

    juce::URL getBaseURL() const override       { return server; }

    using FolderDocumentation::cacheDirectory;
    using FolderDocumentation::forceCachedData;
    using FolderDocumentation::rootDirectory;
    juce::URL server;
};

} // namespace orva::test
