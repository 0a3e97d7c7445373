/*  dump_resources

    Lists what is compiled into the plug-in, with sizes in bytes: embedded and expanded for frames, and the items of pools.
*/

#include "assets/AssetData.h"
#include "base/pools/PoolBlob.h"
#include "ProductData.h"

#include <iomanip>
#include <iostream>
#include <zstd.h>

static void printLine (const juce::String& name, juce::int64 size, const juce::String& remark = {})
{
    std::cout << std::left << std::setw (48) << name << std::right << std::setw (10) << size << "  " << remark << "\n";
}

static void printPool (const orva::EmbeddedFile& file)
{
    orva::PoolBlobReader reader;

    if (reader.open (std::make_unique<juce::MemoryInputStream> (file.data, file.size, false)).failed())
        throw std::runtime_error (std::string (file.name) + " can't be read");

    printLine (file.name, (juce::int64) file.size, juce::String (reader.getItemIds().size()) + " items");

    for (const auto& id : reader.getItemIds())
    {
        const auto data = reader.getAdditionalData (id);
        printLine ("    " + id, (juce::int64) data["ChunkEnd"] - (juce::int64) data["ChunkStart"]);
    }
}

int main()
try
{
    for (const auto& file : orva::product::all)
    {
        const auto expandedSize = ZSTD_getFrameContentSize (file.data, file.size);

        if (expandedSize == ZSTD_CONTENTSIZE_ERROR)
            printPool (file);
        else
            printLine (file.name, (juce::int64) file.size, juce::String (expandedSize) + " expanded");
    }

    for (const auto& file : orva::assets::all)
        printLine (file.name, (juce::int64) file.size);

    return 0;
}
catch (const std::exception& error)
{
    std::cerr << "dump_resources: " << error.what() << "\n";
    return 1;
}
