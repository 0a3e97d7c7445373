#include "core/presets/PresetTagCache.h"
#include "core/presets/PresetBrowserFileHelpers.h"

namespace orva
{

void PresetTagCache::rebuild (bool force)
{
    if (! isOutdated.exchange (false) && ! force)
        return;

    entries.clear();

    for (const auto& file : PresetBrowserFileHelpers::findPresets (nullptr, folder, true))
    {
        Entry entry { file.getFullPathName().hashCode64(), {} };

        for (const auto& tag : PresetBrowserFileHelpers::getTags (file))
            if (tag.isNotEmpty())
                entry.tags.add (tag);

        entries.push_back (std::move (entry));
    }
}

} // namespace orva
