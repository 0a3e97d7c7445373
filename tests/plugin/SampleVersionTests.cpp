/*
 * Builds small instruments from a Version, saves the state of one and opens it in an instance of
 * another version, then compares the result with a third instance. A Version is turned into sample
 * maps, a module tree and a script, and Instance makes a plugin of these. The list of settings
 * changes an instance at random, and exchange() applies them so that the third instance shows what
 * should have been carried over. The comparison is by describe(), a sorted text of the state, and
 * by the sound from play(). Two further tests cover a renamed sample map and samples copied by
 * script.
 */
#include <doctest/doctest.h>

#include "base/pools/PoolBlob.h"
#include "base/pools/PoolItemCodec.h"
#include "core/controller/SampleManager.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/threads/LockHelpers.h"
#include "scripting/content/Content.h"
#include "scripting/content/components/ScriptSliderPack.h"
#include "scripting/objects/ScriptAudioFile.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

// What a project keeps of samples, microphones and groups, and what the next version of the instrument makes of it.

namespace
{
    // MAPS, MICS and SLIDERS are filled in by makeModules() with a plain text replacement, so
    // these capital words must not appear elsewhere in the script. The menu's values count from
    // one: with the maps Air, Keys, Bells the default is 2, and chooseMap() takes maps[1], which
    // is Keys. A button's 1 means that the microphone plays, so switchMic() passes 1 - value as
    // the purge flag.
    const juce::String interfaceScript = R"(
        Content.makeFrontInterface (600, 400);

        const var sampler = Synth.getSampler ("Samples");
        const var maps = [MAPS];
        const var mics = [MICS];

        for (id in ["Layers", "Samples", "Room Volume", "Looper"])
            Engine.addModuleStateToUserPreset (id);

        const var fade = Content.addTable ("Fade", 0, 0);       // the curve of the first group
        fade.set ("processorId", "Samples");

        inline function chooseMap (component, value)        { sampler.loadSampleMap (maps[value - 1]); }
        inline function switchMic (component, value)        { sampler.purgeMicPosition (component.get ("text"), 1 - value); }
        inline function tune (component, value)             { sampler.setSoundPropertyForAllSamples (sampler.Pitch, value); }

        const var menu = Content.addComboBox ("Map", 0, 0);
        menu.set ("items", maps.join ("\n"));
        menu.set ("defaultValue", maps.indexOf ("Keys") + 1);
        menu.setControlCallback (chooseMap);

        inline function addButton (mic)
        {
            local button = Content.addButton (mic, 0, 0);
            button.set ("text", mic);
            button.set ("defaultValue", 1);
            button.setControlCallback (switchMic);
        }

        for (mic in mics)
            if (mic != "Close")         // which nobody switches here
                addButton (mic);

        const var tuning = Content.addKnob ("Tune", 0, 0);
        tuning.setRange (-100, 100, 1);
        tuning.setControlCallback (tune);

        Content.addSliderPack ("Steps", 0, 0).set ("sliderAmount", SLIDERS);

        // A sound in a module, and one in the script
        const var slot = Engine.createAndRegisterAudioFile (0);
        slot.loadFile ("{PROJECT_FOLDER}loop.wav");
        Synth.getAudioSampleProcessor ("Looper").setFile ("{PROJECT_FOLDER}loop.wav");
        Content.addAudioWaveform ("Loop", 0, 0).set ("processorId", "Looper");
        const var waveform = Content.addAudioWaveform ("Slot", 0, 0);
        waveform.set ("processorId", "Interface");
        waveform.set ("sampleIndex", 0);
    )";

    // Stays an aggregate, as the list below names its members in designated initialisers. These
    // have to follow the order of declaration, so moving a member here means reordering the
    // entries too.
    struct Version
    {
        // Shown when a check fails, and also written as the fingerprint of the sample maps, which
        // therefore differs between versions.
        juce::String news;
        juce::StringArray mics { "Close", "Room" }, maps { "Keys", "Bells" };
        // In ascending order, as a sample begins one key above the one before it: 48, 60, 72 gives
        // the ranges 0-48, 49-60 and 61-72.
        std::vector<int> keys { 48, 60, 72 };       // the highest of each sample
        int numGroups = 2, numSliders = 8, loopLength = 20000;
    };

    // The first entry is the plain version and the last one has every kind of change. Samples and
    // play() take their keys from the last, so it must contain the keys of the others. Keys 48, 60
    // and 72 and the microphones Close and Room have to stay in each entry, because the settings
    // work on them.
    const std::vector<Version> versions
    {
        { "nothing" },
        { .news = "keys between others",                .keys = { 40, 48, 54, 60, 72, 80 } },
        { .news = "microphones in another order",       .mics = { "Room", "Close" } },
        { .news = "a microphone before the others",     .mics = { "Front", "Close", "Room" } },
        { .news = "a group",                            .numGroups = 3 },
        { .news = "a map before the others",            .maps = { "Air", "Keys", "Bells" } },
        { .news = "sliders, and a longer sound",        .numSliders = 12, .loopLength = 30000 },
        { .news = "all of that",                        .mics = { "Front", "Room", "Close" }, .maps = { "Air", "Bells", "Keys" }, .keys = { 40, 48, 54, 60, 72, 80 },
                                                        .numGroups = 3, .numSliders = 12, .loopLength = 30000 }
    };

    // The name alone seeds the random numbers, so a name gives the same wave in every run and a
    // mix-up of microphones, keys or groups can be heard. Length has no influence on the pitch:
    // the loop of 30000 samples starts with exactly the 20000 of the shorter one. The level stays
    // below 0.04, which leaves room for many voices at once.
    juce::AudioBuffer<float> makeWave (const juce::String& name, int length)
    {
        juce::AudioBuffer<float> wave (1, length);
        juce::Random random (name.hashCode64());
        const auto frequency = 0.02f + 0.2f * random.nextFloat(), level = 0.02f + 0.02f * random.nextFloat();

        for (int i = 0; i < length; ++i)
            wave.setSample (0, i, level * std::sin (frequency * (float) i));

        return wave;
    }

    /** The samples of all versions: a file for each map, microphone, key and group. */
    struct Samples
    {
        // Writes 4 maps * 3 microphones * 6 keys * 3 groups = 216 files, which covers whatever
        // makeMap() refers to. Chimes belongs to none of the listed versions; the test of the
        // renamed map needs it.
        Samples()
        {
            for (const auto* map : { "Keys", "Bells", "Air", "Chimes" })
                for (const auto* mic : { "Close", "Room", "Front" })
                    for (const auto key : versions.back().keys)
                        for (int group = 1; group <= 3; ++group)
                            folder.addWave (getName (map, mic, key, group), makeWave (getName (map, mic, key, group), 20000));
        }

        // Used both for writing the files and for referring to them in makeMap(), so the two can't
        // drift apart. An example is "Keys_Close_48_1.wav".
        static juce::String getName (const juce::String& map, const juce::String& mic, int key, int group)
        {
            return juce::StringArray (map, mic, juce::String (key), juce::String (group)).joinIntoString ("_") + ".wav";
        }

        SampleFolder folder;
    };

    // The groups come one after the other, group 1 first. Instance::edit() relies on this when it
    // takes the first sample that has a certain highest key.
    juce::ValueTree makeMap (const juce::String& name, const Version& version)
    {
        juce::ValueTree map ("samplemap", { { "ID", name }, { "MicPositions", version.mics.joinIntoString (";") + ";" }, { "MonolithFingerprints", version.news } });

        for (int group = 1; group <= version.numGroups; ++group)
            for (int lowest = 0; const auto key : version.keys)
            {
                // std::exchange hands out the current lowest key and moves it on to the key after
                // this sample. As lowest is declared in the loop's header, it starts at 0 again
                // for the next group.
                juce::ValueTree sample ("sample", { { "Root", key }, { "LoKey", std::exchange (lowest, key + 1) }, { "HiKey", key }, { "LoVel", 0 }, { "HiVel", 127 }, { "RRGroup", group },
                                                    { "MonolithOffset", 0 } });     // as if it was packed

                // The files follow the order of the names in MicPositions, so a version with other
                // microphones, or the same in another order, has its files at other indices.
                for (const auto& mic : version.mics)
                    sample.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}" + Samples::getName (name, mic, key, group) } } }, nullptr);

                map.appendChild (sample, nullptr);
            }

        return map;
    }

    // Sounds and sample maps take the same path into a pool; the type of the data selects how it
    // is encoded. The description is stored beside the item: sounds have their sample rate there,
    // maps pass an empty one.
    template <typename Item>
    void addTo (PoolBlobWriter& pool, const juce::String& name, const juce::var& description, const Item& data)
    {
        juce::MemoryOutputStream item;
        PoolItemCodec::writeItem (item, data);
        pool.addItem (name, description, item.getMemoryBlock());
    }

    FrontendProcessor::Stream open (const PoolBlobWriter& pool)
    {
        juce::MemoryOutputStream blob;
        REQUIRE (pool.writeTo (blob).wasOk());
        // The stream has to keep its own copy (true), since the block it reads from is gone when
        // this function returns.
        return std::make_unique<juce::MemoryInputStream> (blob.getMemoryBlock(), true);
    }

    /** "Room Volume" works on the second microphone, wherever that is. */
    juce::ValueTree makeModules (const Version& version)
    {
        // The instance lives only as long as this function; what leaves it is the exported tree,
        // from which createPlugin() makes the real one. The sampler sits in "Layers" and that sits
        // in the root, so its separate microphone channels pass through the matrix of "Layers"
        // before they are mixed to stereo.
        HeadlessInstance instance { SamplerInstance::makeParts() };
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));
        addModule (root, "AudioLooper", "Looper").setAttribute (ModulatorSynth::Gain, 0.1f, juce::dontSendNotification);

        // Each microphone has channels of its own up to here.
        auto& layers = dynamic_cast<ModulatorSynthChain&> (addModule (root, "SynthChain", "Layers"));
        layers.getMatrix().setNumSourceChannels (2 * version.mics.size(), juce::sendNotification);

        // Folds the further microphones onto the two outputs. With three of them, channels 2 and 4
        // go to 0, and 3 and 5 go to 1. The first pair is left as the matrix has it.
        for (int channel = 2; channel < 2 * version.mics.size(); ++channel)
            layers.getMatrix().addConnection (channel, channel % 2);

        auto& sampler = dynamic_cast<ModulatorSampler&> (addModule (layers, "StreamingSampler", "Samples"));
        sampler.setAttribute (ModulatorSampler::CrossfadeGroups, 1.0f, juce::dontSendNotification);

        for (int i = 0; i < version.numGroups; ++i)
        {
            const auto size = 1.0f / (float) version.numGroups;
            // Each group gets a curve of its own. Two groups run from 1 to 0.5 and from 0.5 to 1;
            // three run from 1 to 0.33, stay at 0.67, and run from 0.33 to 1. None reaches zero,
            // so a wrong group or curve is audible at both ends of the wheel.
            sampler.getTable (i)->setGraphPoints ({ Table::GraphPoint { 0.0f, 1.0f - (float) i * size }, Table::GraphPoint { 1.0f, (float) (i + 1) * size } });
            sampler.getTable (i)->fillLookUpTable();
        }

        addModule (dynamic_cast<Chain&> (*sampler.getChildProcessor (ModulatorSampler::CrossFadeModulation)), "MidiController", "Wheel").setAttribute (2, 1.0f, juce::dontSendNotification);

        auto& effect = dynamic_cast<RoutableProcessor&> (addModule (dynamic_cast<Chain&> (*sampler.getChildProcessor (ModulatorSynth::EffectChain)), "SimpleGain", "Room Volume"));
        // Room is the second microphone in most entries but not in all: the effect gets channels 2
        // and 3 for Close, Room, channels 0 and 1 for Room, Close, and 4 and 5 for Front, Close,
        // Room.
        const auto first = 2 * version.mics.indexOf ("Room");
        juce::ValueTree matrix ("RoutingMatrix", { { "NumSourceChannels", 2 * version.mics.size() } });

        // The two channels are connected straight through, for example Channel4 to 4, so that the
        // effect changes this microphone and leaves the others alone.
        for (int channel = first; channel < first + 2; ++channel)
            matrix.setProperty ("Channel" + juce::String (channel), channel, nullptr);

        effect.getMatrix().restoreFromValueTree (matrix);

        const auto getList = [] (const juce::StringArray& names) { return "\"" + names.joinIntoString ("\", \"") + "\""; };
        // The lists become quoted names, such as "Keys", "Bells", and land between the brackets of
        // the script's arrays. SLIDERS becomes a bare number.
        addScript (instance, root, "Interface", interfaceScript.replace ("MAPS", getList (version.maps)).replace ("MICS", getList (version.mics))
                                                               .replace ("SLIDERS", juce::String (version.numSliders)));
        return root.exportAsValueTree();
    }

    // The ways in which openIn() hands over a state: the whole plugin state, a user preset, or a
    // preset rewritten to the layout with a complete sample map in it.
    enum class Format { project, preset, olderPreset };

    // A running plugin together with the version it was made from. Only a reference to the version
    // is held, so that object has to outlive the instance.
    struct Instance
    {
        explicit Instance (const Version& v) : version (v)
        {
            PoolBlobWriter maps, sounds;
            juce::DynamicObject::Ptr description (new juce::DynamicObject());
            description->setProperty ("SampleRate", 44100.0);
            // The name is the same in each version while the length may differ, so a saved
            // reference to the sound finds it again in the next one.
            addTo (sounds, "{PROJECT_FOLDER}loop.wav", description.get(), makeWave ("loop", v.loopLength));

            for (const auto& name : v.maps)
                addTo (maps, name, {}, makeMap (name, v));

            plugin = createPlugin (makeModules (v), open (sounds), open (maps));
            plugin->getSampleManager().preloadEverything();
            // Stops the test if samples didn't load, since two empty samplers would agree with
            // each other. The plain version has 2 * 3 = 6 sounds, the last one 3 * 6 = 18.
            REQUIRE (sampler().getNumSounds() == v.numGroups * (int) v.keys.size());
        }

        Processor* find (const char* id) const      { return Processor::findProcessorWithId (plugin->getMainSynthChain(), id); }
        ModulatorSampler& sampler() const           { return dynamic_cast<ModulatorSampler&> (*find ("Samples")); }
        AudioSampleProcessor& looper() const        { return dynamic_cast<AudioSampleProcessor&> (*find ("Looper")); }
        JavascriptMidiProcessor& script() const     { return dynamic_cast<JavascriptMidiProcessor&> (*find ("Interface")); }

        SliderPackData& steps() const
        {
            return *dynamic_cast<ScriptingApi::ScriptSliderPack&> (*script().getScriptingContent()->getComponents().find ("Steps")).getSliderPackData();
        }

        void turn (const juce::String& control, int value) const
        {
            // Looks the control up by name, as its index depends on the version: a button for
            // Front moves those behind it. The notification makes the script's callback run, as it
            // would for a player.
            script().setAttribute (script().getScriptingContent()->getComponents().indexOf (control), (float) value, juce::sendNotification);
        }

        /** Calls function (map, sample) for a key's sample in the first group. */
        template <typename Function>
        void edit (int key, Function&& function) const
        {
            // A ValueTree is a handle, so what the function changes is changed in the sampler's
            // own map. The sample lock is held meanwhile. Copies are appended at the end, so the
            // original is still the first match for its key.
            auto map = sampler().getSampleMap().getData();
            const LockHelpers::SafeLock lock (plugin.get(), LockHelpers::Type::SampleLock);
            function (map, map.getChildWithProperty ("HiKey", key));
        }

        /** Where a microphone plays to is as it was saved, and so is the number of steps. */
        void takeOutputsAndSteps (const Instance& saved) const
        {
            // Called on the expected instance. Microphones are matched by name: from Close, Room
            // to Front, Close, Room, channels 2 and 3 take the connections that 0 and 1 had. Front
            // has no counterpart (place is -1) and keeps what the new version gives it.
            for (int i = 0; i < version.mics.size(); ++i)
                if (const auto place = saved.version.mics.indexOf (version.mics[i]); place >= 0)
                    for (int side = 0; side < 2; ++side)
                        sampler().getMatrix().addConnection (2 * i + side, saved.sampler().getMatrix().getConnection (2 * place + side));

            // Takes over the values along with their number, so 8 saved steps stay 8 in a version
            // whose script asks for 12.
            steps().fromBase64 (saved.steps().toBase64());
        }

        void openIn (const Instance& other, Format format) const
        {
            if (format == Format::project)
            {
                juce::MemoryBlock project;
                plugin->getStateInformation (project);
                return other.plugin->setStateInformation (project.getData(), (int) project.getSize());
            }

            const auto preset = plugin->getUserPresetHandler().createUserPresetTree();

            // It held the whole map once anything was edited there, as "Tune" does at the start.
            if (auto saved = preset.getChildWithName ("Modules").getChildWithProperty ("ID", "Samples"); format == Format::olderPreset)
            {
                // Replaces the reference to a map and its list of edits by the map itself. The
                // tree called saved is a handle into the preset, so this alters what is loaded
                // below. The map goes in as a copy, so that preset and sampler don't share one.
                saved.removeProperty ("SampleMapID", nullptr);
                saved.removeProperty ("NumGroups", nullptr);
                saved.removeChild (saved.getChildWithName ("edits"), nullptr);
                saved.appendChild (sampler().getSampleMap().getData().createCopy(), nullptr);
            }

            other.plugin->getUserPresetHandler().loadUserPreset (preset, false);
        }

        // Lines carry the name of what they describe and are sorted at the end, so the order in
        // which microphones, sounds or samples are stored makes no difference to the comparison.
        juce::StringArray describe() const
        {
            juce::StringArray lines ("Map: " + sampler().getSampleMap().getId());
            const auto add = [&] (const juce::String& name, const juce::var& value) { lines.add (name + ": " + value.toString()); };

            for (int i = 0; i < sampler().getNumMicPositions(); ++i)
            {
                const auto& mic = sampler().getChannelData (i);
                // Gives the state and the targets of both sides: "on 01" is a microphone with left
                // to 0 and right to 1, "on 10" the same one with its sides exchanged.
                add (mic.suffix, juce::String (mic.enabled ? "on " : "off ") + juce::String (sampler().getMatrix().getConnection (2 * i)) + juce::String (sampler().getMatrix().getConnection (2 * i + 1)));
            }

            for (ModulatorSampler::SoundIterator sounds (sampler()); const auto sound = sounds.next();)
                for (int i = 0; i < sound->getNumMicPositions(); ++i)
                    add (sound->getStreamingSound (i)->getFileName(), sound->getStreamingSound (i)->isPurged());

            // A property that a sample lacks reads as 0, so leaving it out counts the same as
            // storing 0. The first microphone's file stands for the sample, which works because
            // the two instances compared are of the same version.
            for (const auto& sample : sampler().getSampleMap().getData())
                for (const auto* id : { "Volume", "Pitch", "LoKey", "HiKey" })
                    add (sample.getChild (0)["FileName"].toString() + " " + id, (int) sample[id]);

            for (int i = 0; i < sampler().getRRGroupAmount(); ++i)
                add ("Curve " + juce::String (i), sampler().getTable (i)->exportData());

            // Rounded, so that a tiny difference from storing a float doesn't count as a change.
            add ("Room Volume", juce::roundToInt (find ("Room Volume")->getAttribute (0)));
            add ("Steps", steps().toBase64());

            for (const auto range : { looper().getRange(), script().getAudioFile (0)->getBuffer()->range })
                add ("Sound", juce::String (range.getStart()) + "-" + juce::String (range.getEnd()));

            lines.sort (false);
            return lines;
        }

        /** A note on each key of any version, with the wheel down and up. */
        juce::AudioBuffer<float> play() const
        {
            // Six keys, two wheel positions and 10 blocks of 512 make 61440 samples, or 120
            // blocks. Keys come from the last version, so key 80 is also played in versions whose
            // samples end at 72.
            constexpr int blockSize = 512, blocksForNote = 10;
            const auto& keys = versions.back().keys;
            juce::AudioBuffer<float> result (2, 2 * (int) keys.size() * blocksForNote * blockSize), block (plugin->getTotalNumOutputChannels(), blockSize);
            plugin->setNonRealtime (true);
            plugin->prepareToPlay (44100.0, blockSize);

            for (int i = 0; i * blockSize < result.getNumSamples(); ++i)
            {
                juce::MidiBuffer midi;

                // Starts a note on every tenth block. The sound before is cut off first and the
                // wheel is set before the key goes down. Notes 0 and 1 are key 40 with the wheel
                // at 0 and at 127, notes 2 and 3 are key 48, and so on.
                if (const auto note = i / blocksForNote; i % blocksForNote == 0)
                {
                    midi.addEvent (juce::MidiMessage::allSoundOff (1), 0);
                    midi.addEvent (juce::MidiMessage::controllerEvent (1, 1, note % 2 * 127), 0);
                    midi.addEvent (juce::MidiMessage::noteOn (1, keys[(size_t) note / 2], 1.0f), 0);
                }

                plugin->processBlock (block, midi);

                for (int channel = 0; channel < 2; ++channel)
                    result.copyFrom (channel, i * blockSize, block, channel, 0, blockSize);
            }

            return result;
        }

        const Version& version;
        std::unique_ptr<FrontendProcessor> plugin;
    };

    /** Something that a player, or a script for him, does with what both versions have. */
    struct Setting
    {
        const char* name;
        std::function<void (const Instance&, int)> apply;
        // Asked with the old and the new version, it tells whether the setting should survive.
        // Asked with one version twice, it tells whether that version can do it at all, such as
        // switching off Front.
        std::function<bool (const Version&, const Version&)> isShared = [] (auto&, auto&) { return true; };
        bool isInOlderPresets = true;
    };

    // Applied in this order, so the map is chosen before its samples are edited, and step 3 is
    // drawn before the number of steps may fall below four. Values lie between 1 and 50: the loop
    // starts at 5000 at the latest and ends at 15000, which fits both lengths of the sound.
    const std::vector<Setting> settings
    {
        { "another map",            [] (auto& i, int) { i.turn ("Map", i.version.maps.indexOf ("Bells") + 1); } },
        { "all samples tuned",      [] (auto& i, int value) { i.turn ("Tune", value); } },
        { "a sample turned down",   [] (auto& i, int value) { i.edit (60, [&] (auto&, auto sample) { sample.setProperty ("Volume", -value, nullptr); }); } },
        { "a sample removed",       [] (auto& i, int) { i.edit (48, [&] (auto& map, auto sample) { map.removeChild (sample, nullptr); }); }, [] (auto&, auto&) { return true; }, false },
        { "a sample copied",        [] (auto& i, int) { i.edit (72, [&] (auto& map, auto sample) { map.appendChild (sample.createCopy(), nullptr); }); } },
        { "a microphone off",       [] (auto& i, int) { i.turn ("Room", 0); } },
        { "one without a button",   [] (auto& i, int) { i.sampler().setMicEnabled ("Close", false); } },
        { "the new one off",        [] (auto& i, int) { i.turn ("Front", 0); }, [] (auto& a, auto& b) { return a.mics.contains ("Front") && b.mics.contains ("Front"); } },
        { "sides exchanged",        [] (auto& i, int)
        {
            // Sends left to 1 and right to 0. Where Room is the second microphone, that is channel
            // 2 to 1 and channel 3 to 0.
            for (int side = 0; side < 2; ++side)
                i.sampler().getMatrix().addConnection (2 * i.version.mics.indexOf ("Room") + side, 1 - side);
        } },
        { "an effect on one",       [] (auto& i, int value) { i.find ("Room Volume")->setAttribute (0, (float) -value, juce::sendNotification); } },
        { "another curve",          [] (auto& i, int value)
        {
            // Curve 1 exists in each version, but its meaning depends on how many groups share the
            // wheel. It therefore counts as shared only between versions with equally many groups.
            i.sampler().getTable (1)->setGraphPoints ({ Table::GraphPoint { 0.0f, 0.01f * (float) value }, Table::GraphPoint { 1.0f, 0.5f } });
            i.sampler().getTable (1)->fillLookUpTable();
        }, [] (auto& a, auto& b) { return a.numGroups == b.numGroups; } },
        { "steps drawn",            [] (auto& i, int value) { i.steps().setValue (3, 0.01f * (float) value, juce::sendNotification); } },
        { "more steps",             [] (auto& i, int value) { i.steps().setNumSliders (value); } },
        { "a part of the loop",     [] (auto& i, int value) { i.looper().setRange ({ 100 * value, 15000 }); } },
        { "a part of the slot",     [] (auto& i, int value) { i.script().getAudioFile (0)->setRange (10 * value, 12000); } }
    };
}

// Changes the saved instance, opens it in one that has changes of its own, and compares that with
// a fresh instance which got just the shared settings. Whatever the loaded one had before must be
// gone afterwards.
static void exchange (const Version& from, const Version& to, Format format, juce::Random& random)
{
    const Instance saved (from), loaded (to), expected (to);
    juce::String chosen;

    for (const auto& setting : settings)
    {
        const auto value = 1 + random.nextInt (50);

        // The draw comes first in both conditions, so three random numbers are used per setting
        // whatever the versions and the format are.
        if (random.nextInt (3) == 0 && setting.isShared (to, to))
            setting.apply (loaded, value);

        if (random.nextInt (3) == 0 && setting.isShared (from, from) && (setting.isInOlderPresets || format != Format::olderPreset))
        {
            chosen << setting.name << " " << value << ", ";
            setting.apply (saved, value);

            // Without this, a setting that doesn't carry over would be expected. A curve drawn for
            // two groups, for example, is not to appear in a version with three, which keeps its
            // own.
            if (setting.isShared (from, to))
                setting.apply (expected, value);
        }
    }

    CAPTURE (chosen);
    saved.openIn (loaded, format);
    // Has to wait until the settings are through, as it copies the final connections and steps of
    // the saved instance over those of the expected one.
    expected.takeOutputsAndSteps (saved);
    const auto lines = loaded.describe();

    // StringArray gives an empty string for an index past its end, so if the loaded instance has
    // fewer lines, the check fails instead of reading beyond the array.
    for (int i = 0; const auto& line : expected.describe())
        CHECK (lines[i++] == line);

    checkSameAudio (loaded.play(), expected.play(), -80.0);
}

TEST_CASE ("What two versions of an instrument share of samples, microphones, groups and steps is as it was saved, and all else as in a new instance")
{
    createFrontendProcessor();      // registers the modules
    const Samples samples;
    juce::Random random (randomTestSeed());
    CAPTURE (randomTestSeed());

    // One round is 8 versions * 3 formats * 3 exchanges = 72 exchanges with three plugins each; a
    // long run makes 1440.
    for (int round = 0; round < (isLongRun() ? 20 : 1); ++round)
        for (const auto& version : versions)
            for (const auto format : { Format::project, Format::preset, Format::olderPreset })
            {
                CAPTURE (version.news);
                CAPTURE (static_cast<int> (format));
                // From the plain version to this one, back again, and on to the one with all
                // changes. Going back covers microphones, maps and groups that the receiving
                // version doesn't have.
                exchange (versions.front(), version, format, random);
                exchange (version, versions.front(), format, random);
                exchange (version, versions.back(), format, random);
            }
}

TEST_CASE ("A project whose sample map is called otherwise in the next version plays what its menu says")
{
    createFrontendProcessor();
    const Samples samples;
    // Chimes takes the place of Bells, so the saved map's name means nothing here, while the menu
    // still has two entries.
    const Version next { .maps = { "Keys", "Chimes" } };
    const Instance saved (versions.front()), loaded (next);
    // Selects Bells in the saved instance. The menu's value of 2 is what both versions understand:
    // in the next one, maps[1] is Chimes.
    saved.turn ("Map", 2);
    saved.openIn (loaded, Format::project);
    CHECK (loaded.sampler().getSampleMap().getId() == juce::Identifier ("Chimes"));
}

// The project holds the buttons' values as well as the copied samples, so opening it could make a
// copy twice or lose track of it. Two buttons show that each one finds its own copy again.
TEST_CASE ("Samples that buttons have copied are there as often as before, however many times the project is opened, and each button removes its own")
{
    createFrontendProcessor();
    const SampleFolder folder;
    juce::ValueTree map ("samplemap", { { "ID", "Map" } });
    juce::String script ("Content.makeFrontInterface (600, 400); Engine.addModuleStateToUserPreset ('Samples');");

    for (const auto* name : { "a", "b" })
    {
        const auto file = juce::String (name) + ".wav";
        folder.addWave (file, makeWave (name, 20000));
        map.appendChild ({ "sample", { { "FileName", folder[file].getFullPathName() }, { "Root", 60 }, { "HiKey", 127 }, { "HiVel", 127 } } }, nullptr);
        // The capital X stands for the sample's name throughout this piece of script and may not
        // be used in it for anything else. A copy gets a pitch of 10, by which describe() tells it
        // from its original. Switching off does nothing while no copy is known, as copy_X starts
        // at 0.
        script += juce::String ("const var sample_X = Synth.getSampler ('Samples').createSelection ('X.wav')[0]; reg copy_X = 0;"
                                "inline function turn_X (button, value) { if (value) { copy_X = sample_X.duplicateSample(); copy_X.set (copy_X.Pitch, 10); } else if (copy_X) copy_X.deleteSample(); }"
                                "Content.addButton ('Copy X', 0, 0).setControlCallback (turn_X);").replace ("X", name);
    }

    // Stays alive to the end of the test, because the loop below creates new plugins from its
    // root.
    HeadlessInstance maker { SamplerInstance::makeParts() };
    auto& root = maker.setRoot (std::make_unique<ModulatorSynthChain> (&maker, "Root", 64));
    addScript (maker, root, "Interface", script);
    dynamic_cast<ModulatorSampler&> (addModule (root, "StreamingSampler", "Samples")).loadEmbeddedValueTree (map);

    auto plugin = createPlugin (root);

    const auto turn = [&] (int button, float value)
    {
        // The two buttons are the only controls in this script, so 0 is the one for a and 1 the
        // one for b.
        Processor::findProcessorWithId (plugin->getMainSynthChain(), "Interface")->setAttribute (button, value, juce::sendNotification);
    };

    const auto describe = [&]
    {
        juce::StringArray samples;

        // Not sorted, unlike Instance::describe(): the originals have to come first and the copies
        // after them, in the order they were made.
        for (const auto& sample : dynamic_cast<ModulatorSampler&> (*Processor::findProcessorWithId (plugin->getMainSynthChain(), "Samples")).getSampleMap().getData())
            samples.add (sample["FileName"].toString().fromLastOccurrenceOf ("/", false, false) + " " + juce::String (static_cast<int> (sample["Pitch"])));

        return samples.joinIntoString (", ");
    };

    turn (0, 1.0f);
    turn (1, 1.0f);

    // Saves and reopens three times, each time from the state of the plugin opened before, so that
    // an extra copy per opening would add up. The third opening is covered by the check after the
    // loop.
    for (int round = 0; round < 3; ++round)
    {
        CHECK (describe() == "a.wav 0, b.wav 0, a.wav 10, b.wav 10");

        juce::MemoryBlock project;
        plugin->getStateInformation (project);
        plugin = createPlugin (root);
        plugin->setStateInformation (project.getData(), static_cast<int> (project.getSize()));
    }

    // In the reopened plugin the script's variable began at 0 again. The copy of a can only
    // disappear if opening the project has connected the variable with it, and that of b must
    // remain.
    turn (0, 0.0f);
    CHECK (describe() == "a.wav 0, b.wav 0, b.wav 10");
}
