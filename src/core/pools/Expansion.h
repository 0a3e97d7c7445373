#pragma once

#include "base/threads/WeakReference.h"
#include "core/pools/FileHandlerBase.h"

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** An add-on pack in a folder of its own, with its own pools and samples. Concrete types come from the factory that is
    given to the ExpansionHandler, which owns every expansion until the instance ends.
*/
class Expansion : public FileHandlerBase
{
public:
    enum ExpansionType : int { FileBased = 0, Intermediate, Encrypted };

    Expansion (MainController* controller, const juce::File& expansionFolder);

    /** Reads the pack. A failed result carries the message for the user. Called again after the allowed types changed. */
    virtual juce::Result initialise() = 0;
    virtual ExpansionType getExpansionType() const = 0;

    juce::File getRootFolder() const override               { return root; }

    /** The property "Name", empty without data. */
    juce::String getName() const;

    /** The beginning of every reference to a resource of this pack: "{EXP::Name}". */
    juce::String getWildcard() const;

    /** The pack's properties. */
    const juce::ValueTree& getData() const noexcept         { return data; }

    /** How many modules play something of this pack. Presets name the packs in use. */
    std::atomic<int> numUses { 0 };

    /** True for a folder that holds the description of a pack of any type. */
    static bool isExpansionFolder (const juce::File& folder);

    static juce::String getTypeName (ExpansionType type);

    /** The files that describe a pack, by type. */
    static juce::File getInfoFile (const juce::File& folder, ExpansionType type);

protected:
    juce::ValueTree data;

private:
    const juce::File root;

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
