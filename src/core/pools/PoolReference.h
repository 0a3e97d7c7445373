#pragma once

#include "core/pools/FileHandlerBase.h"

#include <juce_core/juce_core.h>

namespace orva
{

class ExpansionHandler;

namespace PoolHelpers
{

/** How a pool serves a request for a resource: look for a loaded entry or not, and who keeps a new one alive. */
enum class LoadPolicy : unsigned
{
    ReuseOrLoadWeak = 0,        ///< the usual one: share what is loaded, else load and keep while handles exist
    ReuseOrLoadStrong,          ///< the pool itself keeps the entry, until it is cleared
    ReloadWeak,                 ///< read a loaded entry again, in place
    ReloadStrong,
    LoadFreshWeak,              ///< always a new entry
    LoadFreshStrong,
    ReuseOnly,                  ///< never loads anything
    LoadFreshUnlisted,          ///< an embedded item that no list holds
    ReuseOrLoadWeakAlt,         ///< the same as ReuseOrLoadWeak
    ReuseOrLoadStrongShared     ///< as ReuseOrLoadStrong, but other instances use the entry as well
};

/** The name of one resource: a text, the way that text is resolved, and a hash of it by which pools tell resources
    apart. A plain value that never changes.

    Texts come in these forms: "{PROJECT_FOLDER}knob.png" (embedded, or a file of the sample folder),
    "{EXP::Name}knob.png" (in the expansion of that name), "{AUDIO_FILES}loop.wav" (the user's audio folder),
    an absolute path, and for sample maps a bare name.
*/
class Reference
{
public:
    enum class Mode : int
    {
        None = 0,
        AbsoluteFile,
        ExpansionFolder,
        ProjectFolder,
        Embedded
    };

    Reference() = default;

    /** Resolves a text from outside. A text that no rule recognises gives the mode None. */
    Reference (MainController* controller, const juce::String& referenceText, FileHandlerBase::SubDirectories kind);

    /** The reference of an item in the pool's embedded data. */
    static Reference fromEmbeddedItem (const juce::String& itemId, FileHandlerBase::SubDirectories kind);

    Mode getMode() const noexcept                                   { return mode; }
    const juce::String& getReferenceText() const noexcept           { return text; }
    const juce::File& getFile() const noexcept                      { return file; }
    juce::int64 getHashCode() const noexcept                        { return hashCode; }
    FileHandlerBase::SubDirectories getKind() const noexcept        { return kind; }

    /** The pool whose embedded data holds the item; null for every other reference. */

    bool isEmbedded() const noexcept                                { return mode == Mode::Embedded; }

    /** True when the reference names something. An absolute file has to exist for that. */
    bool isValid() const;

    /** The same resource: equal hash codes. */
    bool operator== (const Reference& other) const noexcept         { return hashCode == other.hashCode; }
    bool operator!= (const Reference& other) const noexcept         { return hashCode != other.hashCode; }

    /** The reference as an object for drag and drop between pool views, and back. */
    juce::var createDragDescription() const;
    static Reference fromDragDescription (const juce::var& description);

    /** True for "/...", "~..." and "C:\...". */
    static bool isAbsolutePathText (const juce::String& text);

private:
    void resolveAbsolutePath (const ExpansionHandler& expansions, const juce::String& path);
    void resolveRelativeText (MainController& controller, const juce::String& referenceText);

    juce::String text;
    juce::File file;
    Mode mode = Mode::None;
    juce::int64 hashCode = 0;
    FileHandlerBase::SubDirectories kind = FileHandlerBase::AudioFiles;
};

} // namespace PoolHelpers
} // namespace orva
