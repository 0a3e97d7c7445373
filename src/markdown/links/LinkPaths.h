#pragma once

#include <juce_core/juce_core.h>

#include <unordered_map>

namespace orva::linkPaths
{

/** The path that links have for a file or folder: "/guide/set-up" for "Guide/02 Set up.md". Every file has one, and a path stays as it is, so that
    links can be written down. What people type may differ from it: see `PathMap`. */
juce::String create (const juce::String& relativePath);

/** Whether a path means another one: numbers that files are sorted by may be missing in one of them. */
bool isSame (const juce::String& path, const juce::String& other);

juce::String withoutNumbers (const juce::String& path);

/** "%20" is a blank. What would no longer be text stays. */
juce::String decode (const juce::String&);

/** The link on a web page with which a browser finds a file of that name. */
juce::String encode (const juce::String&);

/** The name of a file as a title: without its extension and the number that it is sorted by. */
juce::String getTitle (const juce::String& fileName);

/** The number before the name of a file, by which it is sorted; -1 when there is none. */
int getNumber (const juce::String& fileName);

/** Finds things by their paths. */
template <typename Value>
class PathMap
{
public:
    /** The first one for a path stays. */
    void add (const juce::String& path, const Value& value)
    {
        if (exact.try_emplace (path, value).second)
            withSameName[withoutNumbers (path)].push_back (path);
    }

    /** The one with this path, or one that is meant by it: see `isSame`. Null when there is none. */
    const Value* find (const juce::String& path) const
    {
        if (const auto found = exact.find (path); found != exact.end())
            return &found->second;

        // Web addresses are exact.
        if (const auto similar = withSameName.find (withoutNumbers (path)); path.startsWithChar ('/') && similar != withSameName.end())
            for (const auto& other : similar->second)
                if (isSame (path, other))
                    return &exact.at (other);

        return nullptr;
    }

private:
    std::unordered_map<juce::String, Value> exact;
    std::unordered_map<juce::String, std::vector<juce::String>> withSameName;
};

} // namespace orva::linkPaths
