#pragma once

#include <juce_graphics/juce_graphics.h>

#include <span>

namespace orva
{

/** Makes vector icons by name. For the message thread. */
class PathFactory
{
public:
    struct IconEntry
    {
        juce::String id, name;
    };

    virtual ~PathFactory() = default;

    /** The name of the factory. */
    virtual juce::String getId() const = 0;

    /** Gives an empty path for a name that it doesn't know. */
    virtual juce::Path createPath (const juce::String& name) const = 0;

    virtual juce::Array<IconEntry> listIcons() const          { return {}; }
    virtual juce::Array<IconEntry> listExtraEntries() const   { return {}; }

    /** The ids that `createPath` has compared names with. */
    const juce::StringArray& getKnownIds() const noexcept     { return ids; }

    /** Turns a menu text or the path of a documentation page into an id: "Low Pass" gives "low-pass", and "Guide/02 Setup"
        gives "guide/setup". Web addresses stay as they are. */
    static juce::String normaliseUrlToId (const juce::String& url);

    /** The outline of a line with round ends, which is given as JUCE writes paths. */
    static juce::Path createOutline (const char* line, float thickness = 2.5f);

protected:
    struct Icon
    {
        const char* id;
        juce::Path (*create)();
    };

    /** The usual `createPath` of a factory. */
    juce::Path createFrom (std::span<const Icon> icons, const juce::String& name) const;

private:
    mutable juce::StringArray ids;
};

} // namespace orva
