#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

static const juce::Identifier mapId ("SampleMapID"), embeddedMap ("samplemap");

static juce::Identifier getTableId (int index)
{
    return "Group" + juce::String (index) + "Table";
}

juce::ValueTree ModulatorSampler::exportAsValueTree() const
{
    auto tree = ModulatorSynth::exportAsValueTree();

    // A host may save the instrument while a sample map is replaced.
    const LockHelpers::SafeLock lock (getMainController(), LockHelpers::Type::SampleLock);

    for (auto index : { PreloadSize, BufferSize, VoiceAmount, SamplerRepeatMode, RRGroupAmount, PitchTracking, OneShot, CrossfadeGroups, Purged, Reversed })
        saveAttribute (tree, getIdentifierForParameterIndex (index), index);

    tree.setProperty ("NumChannels", getNumMicPositions(), nullptr);
    saveAttribute (tree, "UseStaticMatrix", UseStaticMatrix);

    juce::ValueTree channels ("channels");

    for (int i = 0; i < numMicPositions; ++i)
        channels.appendChild (getChannelData (i).exportAsValueTree(), nullptr);

    tree.appendChild (channels, nullptr);

    for (int i = 0; i < numCrossfadeTables; ++i)
        tree.setProperty (getTableId (i), getTable (i)->exportData(), nullptr);

    addSampleMapTo (tree);
    return tree;
}

/** A map that can be had from a pool as it is now is named, all others are saved whole. */
void ModulatorSampler::addSampleMapTo (juce::ValueTree& tree) const
{
    const auto reference = sampleMap->getReference();
    const auto data = sampleMap->getData();

    if (sampleMap->wasEdited() || (! reference.isValid() && data.getNumChildren() > 0))
        tree.appendChild (data.createCopy(), nullptr);
    else
        tree.setProperty (mapId, reference.getReferenceText(), nullptr);
}

void ModulatorSampler::restoreFromValueTree (const juce::ValueTree& tree)
{
    const auto restore = [&] (int index, float valueIfMissing = 0.0f)
    {
        loadAttribute (tree, getIdentifierForParameterIndex (index), index, valueIfMissing);
    };

    // What sounds and voices are built with comes first.
    restore (PreloadSize);
    restore (UseStaticMatrix);
    restore (BufferSize, 4096.0f);
    restore (PitchTracking);
    restore (OneShot);
    const auto hasOtherChannels = restoreChannels (tree);
    restore (VoiceAmount, (float) voiceAmount);
    restore (Reversed);
    restore (SamplerRepeatMode);
    restore (Purged);
    restore (CrossfadeGroups);

    for (int i = 0; i < numCrossfadeTables; ++i)
        getTable (i)->restoreData (tree.getProperty (getTableId (i)).toString());

    ModulatorSynth::restoreFromValueTree (tree);
    restoreSampleMap (tree, hasOtherChannels);
}

/** What belongs to a map is the map's own when a state with another one doesn't say it. */
juce::ValueTree ModulatorSampler::getStartFor (const juce::ValueTree& state) const
{
    auto start = ModulatorSynth::getStartFor (state).createCopy();

    if (state.hasProperty (mapId) || state.getChildWithName (embeddedMap).isValid())
    {
        for (const auto& id : { mapId, juce::Identifier ("NumChannels"), juce::Identifier ("RRGroupAmount") })
            start.removeProperty (id, nullptr);

        for (const auto& id : { embeddedMap, juce::Identifier ("channels"), juce::Identifier ("RoutingMatrix") })
            start.removeChild (start.getChildWithName (id), nullptr);
    }

    return start;
}

/** A new map brings its number of groups, and a routing for its microphones. */
void ModulatorSampler::restoreWhatMapsSet (const juce::ValueTree& tree)
{
    loadAttribute (tree, getIdentifierForParameterIndex (RRGroupAmount), RRGroupAmount, static_cast<float> (rrGroupAmount));
    getMatrix().restoreFromValueTree (tree.getChildWithName ("RoutingMatrix"));
}

/** True when a microphone was switched on or off. */
bool ModulatorSampler::restoreChannels (const juce::ValueTree& tree)
{
    const int numPositions = tree.getProperty ("NumChannels", numMicPositions.get());
    auto hasChanged = false;

    if (numPositions != numMicPositions)
        setNumChannels (numPositions);

    if (const auto channels = tree.getChildWithName ("channels"); channels.isValid())
        for (int i = 0; i < numMicPositions; ++i)
        {
            const auto wasEnabled = getChannelData (i).enabled;
            getChannelData (i).restoreFromValueTree (channels.getChild (i));
            hasChanged |= getChannelData (i).enabled != wasEnabled;
        }

    return hasChanged;
}

void ModulatorSampler::restoreSampleMap (const juce::ValueTree& tree, bool hasOtherChannels)
{
    const auto embedded = tree.getChildWithName (embeddedMap).createCopy();     // edits must not reach the preset
    const PoolHelpers::Reference reference (getMainController(), tree.getProperty (mapId).toString(), FileHandlerBase::SampleMaps);

    killAllVoicesAndCall ([=] (ModulatorSampler& s)
    {
        auto& map = s.getSampleMap();

        // What was edited since is no part of the state.
        if (! embedded.isValid() && (map.wasEdited() || (! reference.isValid() && s.getNumSounds() > 0)))
            map.clear (juce::sendNotificationAsync);

        if (hasOtherChannels && map.getReference() == reference)
            s.refreshPreloadSizes();

        if (embedded.isValid())
            s.loadEmbeddedValueTree (embedded);
        else if (reference.isValid())
            s.loadSampleMap (reference);

        s.killAllVoicesAndCall ([tree] (ModulatorSampler& sampler) { sampler.restoreWhatMapsSet (tree); }, ! embedded.isValid());
    }, false);
}

//==============================================================================
juce::ValueTree ModulatorSampler::ChannelData::exportAsValueTree() const
{
    return { "channelData", { { "enabled", enabled },
                              { "level", juce::Decibels::gainToDecibels ((double) level) },
                              { "suffix", suffix } } };
}

void ModulatorSampler::ChannelData::restoreFromValueTree (const juce::ValueTree& tree)
{
    enabled = tree.getProperty ("enabled");
    level = (float) juce::Decibels::decibelsToGain ((double) tree.getProperty ("level"));
    suffix = tree.getProperty ("suffix").toString();
}

} // namespace orva
