#include "markdown/database/FolderCheck.h"
#include "base/checked/CheckedInput.h"
#include "markdown/links/LinkPaths.h"
#include "markdown/links/MarkdownFiles.h"
#include "markdown/parser/MarkdownParser.h"

#include <map>

namespace orva
{

static void checkFolder (const juce::File& root, const juce::File& folder, int depth, std::map<juce::String, juce::File>& known, juce::StringArray& faults)
{
    static constexpr auto maxDepth = 40;        // links may lead back

    for (const auto& file : markdownFiles::getEntries (root, folder))
    {
        const auto isFolder = file.isDirectory(), isPage = ! isFolder && markdownFiles::isPage (file);

        if (isFolder && depth < maxDepth)
            checkFolder (root, file, depth + 1, known, faults);

        if (isPage)
        {
            MarkdownParser page (checked::readText (file));
            page.parse();

            if (page.getText().trim().isEmpty())
                faults.add (file.getFullPathName() + ": The page is empty");
            else if (page.getParseResult().failed())
                faults.add (file.getFullPathName() + ": " + page.getParseResult().getErrorMessage());
        }

        if (! isPage && ! (isFolder ? markdownFiles::hasPages (file) : markdownFiles::isPicture (file.getFileName())))
            continue;

        // The page of a folder has its link.
        const auto getLink = [&] (const juce::File& f) { return linkPaths::create (f.getRelativePathFrom (root)); };
        const auto link = getLink (file);
        const auto isReadme = isPage && file.getFileName().equalsIgnoreCase ("readme.md");

        const auto readme = isFolder ? markdownFiles::findReadme (file) : juce::File();
        const auto& shown = readme != juce::File() ? readme : file;

        if (const auto [other, isNew] = known.try_emplace (link + (isReadme ? "/readme.md" : ""), shown); ! isNew)
        {
            faults.add (other->second.getFullPathName() + " and " + shown.getFullPathName() + " have the same link: " + link);
            continue;
        }

        const auto found = markdownFiles::find (root, link);
        const auto isFound = found == (isReadme ? folder : file) || (found.exists() && getLink (found) == link);      // another file with this link is told above

        if (! isFound || linkPaths::create (link) != link || (isFolder && markdownFiles::isPicture (link)))
            faults.add (file.getFullPathName() + ": No link can lead to a file of this name");
    }
}

juce::StringArray findFaultsInPages (const juce::File& root)
{
    juce::StringArray faults;
    std::map<juce::String, juce::File> known;
    checkFolder (root, root, 0, known, faults);
    return faults;
}

} // namespace orva
