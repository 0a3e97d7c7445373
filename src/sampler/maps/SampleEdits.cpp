#include "sampler/maps/SampleEdits.h"

#include <map>
#include <unordered_map>
#include "sampler/sounds/SampleProperties.h"

namespace orva::SampleEdits
{

using namespace SampleIds;

static const juce::Identifier number ("Number"), removed ("Removed"), place ("Place");      // the last one for samples that were added

static const std::array ofAudio { FileName, NormalizedPeak, Duplicate, MonolithOffset, MonolithLength, MonolithSplitIndex, SampleRate };
static const std::array ofKeys { Root, LoKey, HiKey, LoVel, HiVel, RRGroup, LowerVelocityXFade, UpperVelocityXFade };
static const std::array ofWhole { HiKey, HiVel, SampleEnd, LoopEnd };       // when they are absent

template <size_t size>
static bool isAmong (const std::array<juce::Identifier, size>& ids, const juce::Identifier& id)
{
    return std::find (ids.begin(), ids.end(), id) != ids.end();
}

/** Void when there is no sample, or when an absent value stands for the whole range. The others are 0 then. */
static juce::var getValue (const juce::ValueTree& sample, const juce::Identifier& id)
{
    return sample.isValid() && ! isAmong (ofWhole, id) ? sample.getProperty (id, 0) : sample[id];
}

/** One for each microphone. */
static juce::StringArray getFiles (const juce::ValueTree& sample)
{
    juce::StringArray files;

    for (const auto& microphone : sample)
        files.add (microphone[FileName].toString());

    return files.isEmpty() ? juce::StringArray (sample[FileName].toString()) : files;
}

namespace
{
    /** Finds the samples of a map by the file of any microphone. Several may play the same one: their number tells them apart. */
    class SamplesByFile
    {
    public:
        explicit SamplesByFile (const juce::ValueTree& m) : map (m)
        {
            for (int i = 0; i < map.getNumChildren(); ++i)
                for (const auto& file : getFiles (map.getChild (i)))
                    indexes[file].push_back (i);
        }

        int getNumber (int index) const
        {
            const auto& samples = indexes.at (getFiles (map.getChild (index))[0]);
            return static_cast<int> (std::lower_bound (samples.begin(), samples.end(), index) - samples.begin());
        }

        /** -1 when there is no such sample. */
        int find (const juce::ValueTree& wanted, int numberOfSample) const
        {
            for (const auto& file : getFiles (wanted))
                if (const auto found = indexes.find (file); found != indexes.end() && juce::isPositiveAndBelow (numberOfSample, found->second.size()))
                    return found->second[static_cast<size_t> (numberOfSample)];

            return -1;
        }

    private:
        const juce::ValueTree map;
        std::unordered_map<juce::String, std::vector<int>> indexes;
    };
}

/** Names a sample, and says nothing about it yet. */
static juce::ValueTree makeEdit (const juce::ValueTree& sample, const juce::Identifier& id, int value)
{
    juce::ValueTree edit ("sample", { { id, value }, { FileName, sample[FileName] } });

    for (const auto& microphone : sample)
        edit.appendChild ({ microphone.getType(), { { FileName, microphone[FileName] } } }, nullptr);

    return edit;
}

//==============================================================================
juce::ValueTree find (const juce::ValueTree& original, const juce::ValueTree& edited, bool isOfOtherVersion)
{
    juce::ValueTree edits ("edits");
    const SamplesByFile before (original), after (edited);

    for (int i = 0; i < original.getNumChildren(); ++i)
        if (const auto sample = original.getChild (i); after.find (sample, before.getNumber (i)) < 0)
            edits.appendChild (makeEdit (sample, number, before.getNumber (i)).setProperty (removed, true, nullptr), nullptr);

    const auto hasOtherKeys = isOfOtherVersion && (edits.getNumChildren() > 0 || original.getNumChildren() != edited.getNumChildren());

    if (isOfOtherVersion)
        edits.removeAllChildren (nullptr);

    for (int i = 0; i < edited.getNumChildren(); ++i)
    {
        const auto sample = edited.getChild (i), present = original.getChild (before.find (sample, after.getNumber (i)));
        juce::NamedValueSet changes;

        for (int p = 0; p < sample.getNumProperties(); ++p)
            if (const auto id = sample.getPropertyName (p); ! isAmong (ofAudio, id) && ! (hasOtherKeys && present.isValid() && isAmong (ofKeys, id)))
                if (sample[id] != getValue (present, id))
                    changes.set (id, sample[id]);

        if (changes.isEmpty() && present.isValid())
            continue;

        auto edit = present.isValid() ? makeEdit (sample, number, after.getNumber (i)) : makeEdit (sample, place, i);
        edits.appendChild (edit, nullptr);

        for (const auto& [id, value] : changes)
            edit.setProperty (id, value, nullptr);
    }

    return edits;
}

juce::ValueTree apply (const juce::ValueTree& original, const juce::ValueTree& edits)
{
    const SamplesByFile samples (original);
    const auto isPacked = original.getChild (0).hasProperty (MonolithOffset);
    std::map<int, juce::ValueTree> changes;
    std::vector<juce::ValueTree> added;
    juce::ValueTree map (original.getType());
    map.copyPropertiesFrom (original, nullptr);

    for (const auto& edit : edits)
        if (edit.hasProperty (place))
            added.push_back (edit);
        else
            changes[samples.find (edit, edit[number])] = edit;

    const auto append = [&] (juce::ValueTree sample, const juce::ValueTree& edit)
    {
        for (int i = 0; i < edit.getNumProperties(); ++i)
            if (const auto id = edit.getPropertyName (i); id != number && id != place && id != FileName)
                sample.setProperty (id, edit[id], nullptr);

        sample.removeProperty (place, nullptr);
        map.appendChild (sample, nullptr);
    };

    const auto numOriginals = original.getNumChildren();
    auto next = added.begin();

    for (int i = 0; i <= numOriginals; ++i)
    {
        // A copy of another one, or a file of the user's own, which can't play beside packed ones
        for (; next != added.end() && (i == numOriginals || static_cast<int> ((*next)[place]) <= map.getNumChildren()); ++next)
            if (const auto source = original.getChild (samples.find (*next, 0)); source.isValid() || ! isPacked)
                append ((source.isValid() ? source : *next).createCopy(), *next);

        if (const auto change = changes.find (i); i < numOriginals && (change == changes.end() || ! change->second[removed]))
            append (original.getChild (i).createCopy(), change == changes.end() ? juce::ValueTree() : change->second);
    }

    return map;
}

} // namespace orva::SampleEdits
