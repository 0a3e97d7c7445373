#pragma once

#include "markdown/database/MarkdownDataBase.h"

#include <set>

namespace orva
{

class MarkdownParser;

/** Makes the items of a folder of pages. The headers of the pages say what they are called and where they stand. */
class MarkdownDataBase::DirectoryItemGenerator : public ItemGeneratorBase
{
public:
    DirectoryItemGenerator (const juce::File& folder, juce::Colour defaultColour) : startDirectory (folder), colour (defaultColour) {}

    Item createRootItem (const juce::File& rootDirectory) override;

private:
    Item createFolder (const juce::File&);

    /** Without a valid link when the page can't be read. */
    static Item createPage (const juce::File&, const MarkdownLink&);

    const juce::File startDirectory;
    juce::Colour colour;
    juce::File root;
    std::set<juce::String> openFolders;     // that are being scanned: links may lead back into them
};

} // namespace orva
