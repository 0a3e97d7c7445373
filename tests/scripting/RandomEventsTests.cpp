/*
 * Builds a random instrument from a seed, plays random messages into it and looks for notes and
 * pedals that don't end. Round does the work: its constructor adds layers and modules, play()
 * alternates messages, actions and rendered blocks, and releaseAll() and checkSilence() finish.
 * Whatever ends or begins notes in the plain layer has to be told to Model too, or
 * compareWithModel() reports a difference. Some seeds are played a second time offline, and both
 * rounds must then hear the same events at the same times.
 */
#include "core/controller/BlockRenderer.h"
#include "core/controller/SampleManager.h"
#include "core/factory/ModuleFactories.h"
#include "core/macros/MPEData.h"
#include "core/macros/MacroManager.h"
#include "core/macros/MidiControllerAutomationHandler.h"
#include "core/presets/UserPresetHandler.h"
#include "core/threads/JavascriptThreadPool.h"
#include "modules/midi/MidiPlayer.h"
#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/player/RunLength.h"

#include <set>

using namespace orva;
using namespace orva::test;

using Midi = juce::MidiMessage;

// A player who uses everything at once: keys, pedals and wheels on some channels, while layers are muted, modules bypassed and turned by
// users and hosts, controllers learned, presets chosen, scripts compiled and the audio restarted. One layer has no modules of its own: there a model knows after each
// block which notes must sound. Everywhere else each module counts what it hears beginning and ending. At last all must be silent.

namespace
{
    // Channels count from 1, so the player uses 1 to 4.
    constexpr int numChannels = 4;

    /** Complains when something ends that it hasn't heard beginning, or begins twice. */
    struct EventCounter : MidiProcessor
    {
        using MidiProcessor::MidiProcessor;

        juce::Identifier getType() const override               { return "Listener"; }
        juce::String getDescription() const override            { return "For tests"; }

        void processEvent (OrvaEvent& e) override
        {
            // Events are told apart by their ID and not by their note number, so the same key may
            // sound twice as long as the IDs differ.
            if (e.isNoteOn() && ! held.insert (e.getEventId()).second)
                problems.add ("note " + juce::String (e.getNoteNumber()) + " begins twice");

            if (e.isNoteOff() && held.erase (e.getEventId()) == 0)
                problems.add ("note " + juce::String (e.getNoteNumber()) + " ends without a beginning");

            // Keeps the last state for each channel and controller. checkSilence() expects all of
            // them to be up.
            if (e.isPedal())
                pedals[{ e.getChannel(), e.getControllerNumber() }] = e.isPedalDown();

            // Written as a position in samples since the start: an uptime of 0.1 seconds and a
            // timestamp of 64 give 4864. The factor stays at 48000 after a restart at another
            // rate, which does no harm as histories are only compared with each other.
            if (e.isNoteOnOrOff())
                history << (e.isNoteOn() ? "on " : "off ") << e.getNoteNumber() << "@" << juce::roundToInt (getMainController()->getUptime() * 48000.0) + e.getTimeStamp() << " ";
        }

        std::set<int> held;
        juce::String history;
        std::map<std::pair<int, int>, bool> pedals;
        juce::StringArray problems;
    };

    /** Tells which notes must sound in a synthesiser whose events nobody changes. */
    struct Model
    {
        struct Note
        {
            int channel, number;
            // Index 0 stands for the sustain pedal, controller 64, and index 1 for sostenuto,
            // controller 66. A note ends when its key is up and neither pedal holds it.
            bool isKeyDown = true, isHeld[2] { false, false };

            bool sounds() const     { return isKeyDown || isHeld[0] || isHeld[1]; }
        };

        // With MPE on, channel 1 speaks for the notes of all channels.
        bool isFor (int channel, const Note& note) const    { return note.channel == channel || (isMpe && channel == 1); }

        void press (int channel, int number)
        {
            // A key that is struck again replaces its old note. With MPE on, the same number on
            // another channel is replaced as well.
            std::erase_if (notes, [&] (auto& n) { return n.number == number && (isMpe || n.channel == channel); });

            // A new note is held at once by a sustain pedal that is already down, but not by
            // sostenuto, which catches only keys that are down when it is pressed. With sustain
            // down on channel 2, note 45 pressed and released there goes on until the pedal comes
            // up.
            if (! isMuted)
                notes.push_back ({ channel, number, true, { sustain[channel] || (isMpe && sustain[1]), false } });
        }

        void release (int channel, int number)
        {
            // The channel has to be the same here even with MPE on, since a key is released where
            // it was pressed.
            for (auto& note : notes)
                if (note.channel == channel && note.number == number)
                    note.isKeyDown = false;

            removeEnded();
        }

        void setPedal (int channel, int pedal, bool isDown)
        {
            // Only sustain is remembered for later notes, as sostenuto doesn't affect them.
            if (pedal == 0)
                sustain[channel] = isDown;

            // Pressing a pedal catches notes whose keys are down; lifting it lets go of all. A
            // note that only sostenuto still holds isn't caught by a sustain pedal pressed
            // afterwards, so it ends with sostenuto.
            for (auto& note : notes)
                if (isFor (channel, note) && (! isDown || note.isKeyDown))
                    note.isHeld[pedal] = isDown;

            removeEnded();
        }

        // Controller 123 only lifts the keys, so pedals go on holding their notes. Controller 120,
        // for which isSilent is true, ends held notes too. Neither changes sustain, so a pedal
        // that is down also holds the next notes.
        void panic (int channel, bool isSilent)
        {
            for (auto& note : notes)
            {
                if (! isFor (channel, note))
                    continue;

                note.isKeyDown = false;

                if (isSilent)
                    note.isHeld[0] = note.isHeld[1] = false;
            }

            removeEnded();
        }

        void removeEnded()      { std::erase_if (notes, [] (auto& n) { return ! n.sounds(); }); }

        std::vector<Note> notes;
        // Indexed by channel, which leaves element 0 unused.
        std::array<bool, numChannels + 1> sustain {};
        bool isMpe = false, isMuted = false;
    };

    // Counts only events that aren't artificial. checkSilence() reads both variables by name, so
    // they have to stay global and keep these names.
    const char* const counter = "var down = 0; var up = 0; function onNoteOn() { down += Message.isArtificial() ? 0 : 1; } function onNoteOff() { up += Message.isArtificial() ? 0 : 1; }";

    /** Scripts as instrument makers write them. Each ends the notes that it plays. */
    const char* const scripts[]
    {
        // Scripts are chosen by index, and the index is what a failure's description shows. Adding
        // or moving one changes what a known seed plays.
        counter,
        "const var t = Content.addKnob ('Time', 0, 0); function onNoteOn() { Message.delayEvent (1000 + 30000 * Math.min (1, t.getValue())); }",
        "function onNoteOn() { Message.setChannel (1 + Message.getNoteNumber() % 16); Message.setNoteNumber (Message.getNoteNumber() + 3); Message.setTransposeAmount (5); }",
        "const var h = Engine.createMessageHolder(); inline function echo() { local i; Message.store (h); for (i = 1; i < 4; i++) { h.setTimestamp (i * 3000); Synth.addMessageFromHolder (h); } }"
        "function onNoteOn() { echo(); } function onNoteOff() { echo(); }",
        "const var ids = []; for (i = 0; i < 2048; i++) { ids.push (0); } inline function key() { return Message.getEventId() % 2048; }"     // the same key may come from two channels
        "function onNoteOn() { ids[key()] = Synth.playNote ((Message.getNoteNumber() + 7) % 128, 90); } function onNoteOff() { Synth.noteOffByEventId (ids[key()]); }",
        "inline function shift (n) { return (Message.getNoteNumber() + n) % 128; } function onNoteOn() { Synth.playNote (shift (7), 90); Synth.playNote (shift (12), 90); }"
        "function onNoteOff() { Synth.noteOff (shift (7)); Synth.noteOff (shift (12)); }",
        "function onNoteOn() { Message.makeArtificial(); } function onNoteOff() { Message.makeArtificial(); }",
        "reg last = 0; function onNoteOn() { if (! Synth.isTimerRunning()) { Synth.startTimer (0.05); } } function onNoteOff() { if (Synth.getNumPressedKeys() == 0) { Synth.stopTimer(); Synth.noteOffByEventId (last); } }"
        "function onTimer() { Synth.noteOffByEventId (last); last = Synth.playNote (50, 80); }",
        "function onNoteOff() { Message.ignoreEvent (true); Synth.noteOffDelayedByEventId (Message.getEventId(), 5000); }",
        "var id = 0; function onNoteOn() { Synth.noteOffByEventId (id); id = Message.makeArtificial(); Synth.startTimer (0.2); } function onTimer() { Synth.noteOffByEventId (id); Synth.stopTimer(); }",
        "const var p = Synth.getMidiPlayer (Synth.getIdList ('MIDI Player')[0]); function onNoteOn() { if (! Message.isArtificial()) { p.play (0); } } function onNoteOff() { if (! Message.isArtificial()) { p.stop (0); } }",
        "function onNoteOn() { if (Message.getNoteNumber() % 5 == 0) { Engine.allNotesOff(); } }",
        "const var b = Content.addButton ('Mute', 0, 0); function onNoteOn() { Message.ignoreEvent (b.getValue()); } function onController() { Message.ignoreEvent (b.getValue()); }"
    };

    struct Round : ScriptInstance
    {
        // The seed decides everything that is drawn, from the modules to the last message, so a
        // second Round with the same seed builds and plays the same. Every fourth seed is a timed
        // one.
        explicit Round (juce::int64 s, bool isOffline = false) : seed (s), random (s), isTimed (s % 4 == 0)
        {
            setNonRealtime (isOffline);
            recorder.setBypassed (true, juce::dontSendNotification);
            root.setFactoryType (std::make_unique<ModulatorSynthChainFactoryType> (64, &root));     // with a voice for each note
            // Two of three rounds are plain: the root then gets no MIDI processors, which could
            // change events before they reach the plain layer, and the model can be compared.
            isPlain = random.nextInt (3) != 0;

            if (! isPlain)
                addModules (root);

            // Gets neither addModules() nor addSound(), so that its voices follow the incoming
            // events alone.
            plain = addSynth (root, "SineSynth", "Plain");

            auto& container = dynamic_cast<ModulatorSynthChain&> (*addSynth (root, "SynthChain", "Container"));
            addModules (container);
            addModules (*addSynth (container, "SineSynth", "Inner"));
            addModules (*addSynth (root, "SineSynth", "Outer"));

            // Groups play the voices of their children.
            auto& group = dynamic_cast<Chain&> (*addSynth (root, "SynthGroup", "Group"));
            // The last layer is the group that addSynth() has just appended. Its member is added
            // with addModule() instead, so it isn't a layer and is neither muted nor counted by
            // itself.
            addModules (*layers.back());
            addModule (group, "SineSynth", "Member");

            for (auto* synth : layers)
                if (synth != plain)
                    addSound (*synth);

            // Controls, which presets hold and hosts automate
            CHECK (compile ("Content.makeFrontInterface (100, 100); const var outer = Synth.getChildSynth ('Outer'); const var inner = Synth.getChildSynth ('Inner');"
                            "inline function muteOuter (control, value) { outer.setBypassed (value); } inline function bend (control, value) { inner.setAttribute (0, value); }"
                            "Content.addButton ('Mute', 0, 0).setControlCallback (muteOuter); Content.addKnob ('Gain', 0, 0).setControlCallback (bend);") == "");
            // The script with the controls can be bypassed, turned and compiled like the other
            // modules. It looks up its synthesisers by name when compiled, so they had to be added
            // before.
            modules.push_back (&script);
            prepareForPlayback (48000.0, blockSize);
            // Taken while all controls are in their first state, to which the "preset" action
            // returns later.
            preset = getUserPresetHandler().createUserPresetTree();
        }

        /** Some modulators and effects. */
        void addSound (ModulatorSynth& synth)
        {
            for (int i = 0; i < synth.getNumInternalChains(); ++i)
            {
                auto* chain = dynamic_cast<Chain*> (synth.getChildProcessor (i));

                // The chain of MIDI processors is left to addModules(). Of the other chains about
                // half stay empty.
                if (chain == &synth.getMidiProcessorChain() || chain == nullptr || random.nextBool())
                    continue;

                const auto types = chain->getFactoryType()->getAllowedTypes();

                // nextInt() needs a range of at least one.
                if (types.isEmpty())
                    continue;

                const auto type = types[random.nextInt (types.size())].typeId;
                auto created = chain->getFactoryType()->createProcessorByType (type, synth.getId() + " " + type.toString());
                // The pointer is noted before the chain takes the module over.
                sounds.push_back (created.get());
                description << synth.getId() << ": " << type.toString() << "; ";
                chain->getHandler()->add (std::move (created), nullptr);
            }
        }

        ModulatorSynth* addSynth (ModulatorSynthChain& parent, const char* type, const juce::String& id)
        {
            auto* synth = dynamic_cast<ModulatorSynth*> (&addModule (parent, type, id));
            layers.push_back (synth);
            return synth;
        }

        /** One bar of short and long notes. */
        OrvaMidiSequence::Ptr createSequence()
        {
            juce::MidiMessageSequence track;

            // Each note has a number of its own, 60 to 71, so notes that overlap can't end each
            // other.
            for (int i = 0; i < 12; ++i)
            {
                // At 960 ticks per quarter note, 240 ticks are a sixteenth, and 16 of them make
                // 3840 ticks, a bar of 4/4. The last start is 3600 and the longest note 2000
                // ticks, so an end may lie as late as 5600.
                const auto start = 240 * random.nextInt (16);
                track.addEvent (Midi::noteOn (1, 60 + i, static_cast<juce::uint8> (90)).withTimeStamp (start));
                track.addEvent (Midi::noteOff (1, 60 + i).withTimeStamp (start + 1 + random.nextInt (2000)));
            }

            juce::MidiFile file;
            file.setTicksPerQuarterNote (960);
            file.addTrack (track);

            OrvaMidiSequence::Ptr sequence = new OrvaMidiSequence();
            sequence->loadFrom (file);
            return sequence;
        }

        // Fills the chain with random modules, then with a counting script and a listener, which
        // come last so that they hear what the modules before them have made of the events.
        void addModules (ModulatorSynth& synth)
        {
            auto& chain = synth.getMidiProcessorChain();

            // Counts down from 0 to 3 modules: 3 gives the indices 2, 1 and 0, and 0 gives none.
            // The index in the ID keeps two modules of the same type apart.
            for (int i = random.nextInt (4); --i >= 0;)
            {
                const auto types = chain.getFactoryType()->getAllowedTypes();
                const auto type = types[random.nextInt (types.size())].typeId;
                auto created = chain.getFactoryType()->createProcessorByType (type, synth.getId() + " " + type.toString() + " " + juce::String (i));
                // The cast comes before the move, after which created is empty.
                auto* module = dynamic_cast<MidiProcessor*> (created.get());
                description << synth.getId() << ": " << type.toString();
                chain.getHandler()->add (std::move (created), nullptr);
                modules.push_back (module);

                if (auto* player = dynamic_cast<MidiPlayer*> (module))
                    player->addSequence (createSequence(), true);

                if (auto* script = dynamic_cast<JavascriptMidiProcessor*> (module))
                {
                    const auto number = random.nextInt (static_cast<int> (std::size (scripts)));
                    description << " " << number;
                    // A script that ends all notes would also end those of the plain layer without
                    // telling the model, so such a round isn't compared.
                    isPlain = isPlain && ! juce::String (scripts[number]).contains ("allNotesOff");
                    CHECK (compile (*script, scripts[number]) == "");
                }

                description << "; ";
            }

            // Neither this script nor the listener is put into modules, so doSomething() doesn't
            // pick them on their own and they go on counting while others are bypassed.
            auto counting = std::make_unique<JavascriptMidiProcessor> (this, synth.getId() + " counter");
            counting->setOwnerSynth (&synth);
            counters.push_back (counting.get());
            chain.getHandler()->add (std::move (counting), nullptr);
            CHECK (compile (*counters.back(), counter) == "");

            auto listener = std::make_unique<EventCounter> (this, synth.getId() + " listener");
            listeners.push_back (listener.get());
            chain.getHandler()->add (std::move (listener), nullptr);
        }

        //==============================================================================
        void log (const juce::String& text)
        {
            actions.add (juce::String (numBlocks) + " " + text);

            // Keeps the last 60 actions, enough to see what led to a failure without printing the
            // whole round.
            if (actions.size() > 60)
                actions.remove (0);
        }

        void fail (const juce::String& problem)
        {
            // Only the first problem of a round is reported, since later ones tend to follow from
            // it. The message holds the seed with which the round can be repeated.
            if (! std::exchange (hasFailed, true))
                FAIL_CHECK ((problem + " (ORVA_SEED=" + juce::String (seed) + "; " + description + "last: " + actions.joinIntoString (", ") + ")").toStdString());
        }

        void send (const Midi& message, const juce::String& text)
        {
            // The position is a multiple of 8 from 0 to 248 within the block. Two messages sent
            // before the same block may therefore swap their order.
            midi.addEvent (message, 8 * random.nextInt (blockSize / 8));        // behind those that have the same time
            log (text);
        }

        void render (int num = 1)
        {
            // The messages sound in the first of these blocks; the buffer is empty for the rest.
            // The audio itself is thrown away.
            for (int i = 0; i < num; ++i, ++numBlocks)
            {
                juce::AudioBuffer<float> audio (2, blockSize);
                renderBlock (audio, midi);
                midi.clear();
            }
        }

        /** One message in each block, so that the model knows the order. */
        void playSomething()
        {
            // 4 channels with 12 notes each, 40 to 51, make only 48 keys, so the same ones are
            // soon struck again and the same number meets itself on other channels.
            const auto channel = 1 + random.nextInt (numChannels), number = 40 + random.nextInt (12);
            const auto name = " " + juce::String (channel) + "/" + juce::String (number);

            // Half of the draws are keys, a quarter pedals, three are wheel, controller and
            // pressure, and the last does nothing.
            switch (random.nextInt (16))
            {
                case 0: case 1: case 2: case 3: case 4: case 5: case 6: case 7:
                    // A key that is down is released, another one is pressed. With ten keys down,
                    // drawing an eleventh does nothing. Keys stay in the set even if the model has
                    // dropped their notes, so their note-offs are still sent, as a player would.
                    if (const std::pair key (channel, number); keys.erase (key) != 0)
                    {
                        send (Midi::noteOff (channel, number), "off" + name);
                        model.release (channel, number);
                    }
                    else if (keys.size() < 10)
                    {
                        keys.insert (key);
                        send (Midi::noteOn (channel, number, static_cast<juce::uint8> (30 + random.nextInt (90))), "on" + name);
                        model.press (channel, number);
                    }

                    break;

                case 8: case 9: case 10: case 11:
                {
                    // nextInt (3) / 2 gives 0, 0 or 1, so sustain is drawn twice as often as
                    // sostenuto.
                    const auto pedal = random.nextInt (3) / 2, controller = pedal == 0 ? 64 : 66;
                    // Half of the values are 0 or 127, as from a switch, the others lie anywhere
                    // between. From 64 on, the pedal is down.
                    const auto value = random.nextBool() ? 127 * random.nextInt (2) : random.nextInt (128);
                    send (Midi::controllerEvent (channel, controller, value), "pedal " + juce::String (controller) + "/" + juce::String (channel) + "=" + juce::String (value));

                    // Learned, it doesn't go down any more, but up.
                    if (const auto isDown = value > 63; ! isLearned[pedal] || (! isDown && pedals[{ channel, pedal }]))
                    {
                        pedals[{ channel, pedal }] = isDown;
                        model.setPedal (channel, pedal, isDown);
                    }

                    break;
                }

                case 12:    send (Midi::pitchWheel (channel, random.nextInt (16384)), "wheel"); break;
                case 13:    send (Midi::controllerEvent (channel, 1 + random.nextInt (3), random.nextInt (128)), "controller"); break;
                case 14:    send (Midi::channelPressureChange (channel, random.nextInt (128)), "pressure"); break;
                default:    break;
            }
        }

        /** As a user does, or a host. */
        void turn (Processor& module, int index, float value)
        {
            // Half of the changes come from this thread, as from a user, the others as if from the
            // audio thread, as from a host.
            if (random.nextBool())
            {
                module.setAttribute (index, value, juce::dontSendNotification);

                // Without this wait the callback could run during one block in this round and
                // during another in the offline one, and their histories would differ.
                while (isTimed && getJavascriptThreadPool().getNumUrgentTasks() != 0)       // the callback of a control
                    juce::Thread::sleep (1);

                return;
            }

            const KillStateHandler::ScopedAudioThread audioThread (getKillStateHandler());

            // An audio thread can't wait for a lock, so if another thread holds it, the change is
            // left out.
            if (const LockHelpers::TryLock lock (*this, LockHelpers::Type::AudioLock); lock.isLocked())
                module.setAttribute (index, value, juce::dontSendNotification);
        }

        /** Plays on until all work is done that waits for silence. It ends all notes. */
        void renderUntilLoaded()
        {
            // Work is done a moment before its silence ends.
            const auto isLoading = [this]
            {
                // Three things can be outstanding: work on the root, urgent script tasks, and
                // tickets that keep the audio silent.
                return getSampleManager().isProcessorPending (&root) || getJavascriptThreadPool().getNumUrgentTasks() != 0 || getKillStateHandler().getNumTickets() != 0;
            };

            // Gives up after 5000 blocks. Rendering has to go on meanwhile, as the work begins
            // only when the voices have become silent, and the pauses give other threads time.
            for (int i = 0; i < 5000 && isLoading(); ++i)
            {
                render();
                juce::Thread::sleep (1);
            }

            if (isLoading())
                fail ("it doesn't end");

            render();
            // Only the notes are forgotten. Pedals that are down stay so and hold the next notes.
            model.notes.clear();
        }

        //==============================================================================
        void doSomething()
        {
            // Drawn before the action is chosen, though some actions don't use it.
            auto& module = *modules[static_cast<size_t> (random.nextInt (static_cast<int> (modules.size())))];

            // Timed rounds draw from the first 14 actions and so leave out compiling and presets,
            // which take as long as other threads need.
            switch (random.nextInt (isTimed ? 14 : 16))
            {
                case 0: case 1:
                {
                    auto& layer = *layers[static_cast<size_t> (random.nextInt (static_cast<int> (layers.size())))];

                    // In one of four cases the whole chain of MIDI processors is switched,
                    // including its counter and listener.
                    if (random.nextInt (4) == 0)
                    {
                        auto& chain = layer.getMidiProcessorChain();
                        log ((chain.isBypassed() ? "unbypass " : "bypass ") + layer.getId() + "'s MIDI processors");
                        chain.setBypassed (! chain.isBypassed(), juce::dontSendNotification);
                        break;
                    }

                    const auto isMuted = random.nextBool();
                    layer.setBypassed (isMuted, juce::dontSendNotification);
                    log ((isMuted ? "mute " : "unmute ") + layer.getId());

                    // The draw may repeat the present state, and then the notes go on. Only a real
                    // change ends them: muting stops the voices, and after unmuting, keys that are
                    // still down don't sound again.
                    if (&layer == plain && std::exchange (model.isMuted, isMuted) != isMuted)
                        model.notes.clear();

                    break;
                }

                case 2: case 3:
                {
                    const auto isBypassed = random.nextBool();
                    module.setBypassed (isBypassed, juce::dontSendNotification);
                    log ((isBypassed ? "bypass " : "unbypass ") + module.getId());
                    break;
                }

                case 4: case 5: case 6:
                    if (const auto num = getNumAttributes (module); num > 0)
                    {
                        // Half of the values are 0 or 1, for switches, the others 0 to 16.
                        const auto index = random.nextInt (num), value = random.nextInt (random.nextBool() ? 2 : 17);

                        if (dynamic_cast<HardcodedScriptProcessor*> (&module) != nullptr && random.nextInt (4) == 0)
                        {
                            log ("restore " + module.getId());
                            // Passes the module's state through its own export while notes may be
                            // held in it.
                            module.restoreFromValueTree (module.exportAsValueTree());
                        }
                        else if (module.getType() != juce::Identifier ("Arpeggiator") || index < 13 || index > 15)
                        {
                            log ("turn " + module.getId() + " " + juce::String (index) + "=" + juce::String (value));
                            turn (module, index, static_cast<float> (value));
                        }
                    }

                    break;

                case 7:
                {
                    const auto channel = 1 + random.nextInt (numChannels);
                    const auto isSilent = random.nextBool();
                    // Keys stay in the player's set, so note-offs still follow for notes that have
                    // already ended here.
                    send (Midi::controllerEvent (channel, isSilent ? 120 : 123, 0), "panic " + juce::String (isSilent ? 120 : 123) + "/" + juce::String (channel));
                    model.panic (channel, isSilent);
                    break;
                }

                case 8:
                    log ("all notes off");
                    allNotesOff();
                    // Sustain isn't reset, as this ends notes but lifts no pedal.
                    model.notes.clear();
                    break;

                case 9:
                {
                    const auto pedal = random.nextInt (2);
                    auto& automation = getMacroManager().getMidiControlAutomationHandler();
                    log ("learn " + juce::String (pedal));

                    // Each draw changes the state. Learning binds controller 64 or 66 to attribute
                    // 0 or 1 of the plain layer; playSomething() then stops reporting that the
                    // pedal goes down.
                    if (std::exchange (isLearned[pedal], ! isLearned[pedal]))
                        automation.removeAssignment (plain, pedal, juce::dontSendNotification);
                    else
                        automation.assignController (plain, pedal, { 0.0, 1.0 }, pedal == 0 ? 64 : 66);

                    break;
                }

                case 10:
                    log ("restart");
                    prepareForPlayback (random.nextBool() ? 48000.0 : 44100.0, blockSize);
                    // A restart ends the notes and forgets the pedals, so model and map start
                    // afresh. Learned controllers and the player's keys stay.
                    model.notes.clear();
                    model.sustain = {};
                    pedals.clear();
                    break;

                case 11:
                    if (auto* player = dynamic_cast<MidiPlayer*> (&module))
                    {
                        log ("play or stop " + player->getId());
                        random.nextBool() ? player->play (0) : player->stop (0);
                    }

                    break;

                case 12:
                    // A round may have no sounds at all, since addSound() leaves chains empty at
                    // random.
                    if (! sounds.empty())
                    {
                        auto& sound = *sounds[static_cast<size_t> (random.nextInt (static_cast<int> (sounds.size())))];

                        // Three of four draws turn an attribute; the fourth, or a module without
                        // attributes, switches the bypass.
                        if (const auto num = getNumAttributes (sound); num > 0 && random.nextInt (4) != 0)
                        {
                            // More than 1 makes it so loud that everything ends.
                            const auto isLimiter = sound.getType() == juce::Identifier ("Limiter");
                            const auto index = random.nextInt (num), value = random.nextInt (random.nextBool() || isLimiter ? 2 : 17);
                            log ("turn " + sound.getId() + " " + juce::String (index) + "=" + juce::String (value));
                            turn (sound, index, static_cast<float> (value));
                        }
                        else
                        {
                            log ("bypass or unbypass " + sound.getId());
                            sound.setBypassed (! sound.isBypassed(), juce::dontSendNotification);
                        }
                    }

                    break;

                case 13:
                {
                    auto& mpe = getMacroManager().getMidiControlAutomationHandler().getMPEData();
                    // Switching the mode ends all notes, so the model drops its own and applies
                    // the other rules for channels from now on.
                    model.isMpe = ! mpe.isMpeEnabled();
                    log (model.isMpe ? "MPE on" : "MPE off");
                    mpe.setMpeMode (model.isMpe);
                    model.notes.clear();
                    break;
                }

                case 14:
                    // Modules that aren't scripts are passed over, and nothing happens in this
                    // step.
                    if (auto* compiled = dynamic_cast<JavascriptMidiProcessor*> (&module))
                    {
                        log ("compile " + module.getId());
                        compiled->compileScript();
                        renderUntilLoaded();
                    }

                    break;

                case 15:
                    log ("preset");
                    getUserPresetHandler().loadUserPreset (preset, false);
                    renderUntilLoaded();
                    // The preset may bring back another MPE mode, so the model takes it from the
                    // instrument instead of keeping its own.
                    model.isMpe = getMacroManager().getMidiControlAutomationHandler().getMPEData().isMpeEnabled();
                    break;

                default: break;
            }
        }

        void compareWithModel()
        {
            // Sets that count duplicates: note 45 pressed on channels 1 and 2 must sound twice.
            // Channels themselves aren't compared.
            std::multiset<int> expected, sounding;

            for (auto& note : model.notes)
                expected.insert (note.number);

            // Voices that are released or being killed may still fade out, but their notes have
            // ended.
            for (auto* voice : plain->getActiveVoices())
                if (voice->isSounding() && ! voice->isBeingKilled() && ! voice->isReleased())
                    sounding.insert (voice->getCurrentlyPlayingNote());

            const auto write = [] (auto& notes)
            {
                juce::String text;

                for (auto note : notes)
                    text << note << " ";

                return text;
            };

            if (sounding != expected)
                fail ("sounding: " + write (sounding) + "instead of: " + write (expected));
        }

        // Plays 300 steps, or fewer if something fails, and then lets everything end and checks
        // it.
        void play()
        {
            render();

            for (int i = 0; i < 300 && ! hasFailed; ++i)
            {
                playSomething();

                if (random.nextInt (4) == 0)
                {
                    // The message has to be heard before the action, or the model would have them
                    // in the wrong order.
                    render();
                    doSomething();
                }

                // Now and then 20 blocks pass, 5120 samples or about a tenth of a second, so that
                // delayed notes and timers get their turn between messages.
                render (random.nextInt (8) == 0 ? 20 : 1);

                if (isPlain)
                    compareWithModel();
            }

            renderUntilLoaded();        // modules that were turned may have something to load
            releaseAll();
            checkSilence();
        }

        // Lets go in the order in which things depend on each other: held arpeggios and players
        // first, then keys, pedals, and at last the notes that modules have made themselves.
        void releaseAll()
        {
            for (auto& module : modules)
            {
                // An arpeggiator may hold its keys.
                if (auto* script = dynamic_cast<ScriptBaseMidiProcessor*> (module))
                    if (const auto hold = script->getScriptingContent()->getComponents().indexOf ("Hold"); hold >= 0)
                        module->setAttribute (hold, 0.0f, juce::dontSendNotification);

                if (auto* player = dynamic_cast<MidiPlayer*> (module))
                    player->stop (0);
            }

            // Empties the set while going through its former contents. The model isn't told, since
            // it is no longer compared.
            for (auto [channel, number] : std::exchange (keys, {}))
                send (Midi::noteOff (channel, number), "off " + juce::String (channel) + "/" + juce::String (number));

            // Keys and pedals go into different blocks, because send() puts each message at a
            // random position.
            render();

            // Sent for every channel and both pedals, whether they are down or not.
            for (int channel = 1; channel <= numChannels; ++channel)
                for (const auto pedal : { 64, 66 })
                    send (Midi::controllerEvent (channel, pedal, 0), "pedal " + juce::String (pedal) + "/" + juce::String (channel) + "=0");

            render (20);

            // Nobody ends the notes that these modules play. Each may answer the ends of the other's notes with new ones, so it takes several rounds.
            for (int i = 0; i < 5; ++i, render (50))
                for (auto& module : modules)
                    if (module->getType() == juce::Identifier ("ReleaseTrigger") || module->getType() == juce::Identifier ("CC2Note"))
                        module->endOwnNotes();

            // 600 blocks are 153600 samples, 3.2 seconds at 48000 Hz. That is longer than the
            // longest delay in the scripts, 31000, and leaves voices time to fade.
            render (600);
        }

        // Looks at voices first, then at listeners, then at counters. As fail() reports only the
        // first problem, a hanging voice is named before the events that may explain it.
        void checkSilence()
        {
            // A chain such as Container is passed over, because the synthesiser inside it is a
            // layer itself.
            for (auto* synth : layers)
                if (dynamic_cast<ModulatorSynthChain*> (synth) == nullptr && synth->countActiveVoices() > 0)
                    fail (juce::String (synth->countActiveVoices()) + " notes hang in " + synth->getId());

            for (auto* listener : listeners)
            {
                if (! listener->held.empty())
                    fail (juce::String (listener->held.size()) + " notes haven't ended for " + listener->getId());

                if (! listener->problems.isEmpty())
                    fail (listener->getId() + ": " + listener->problems[0]);

                // The key of the map holds the channel first and the controller second.
                for (auto& [pedal, isDown] : listener->pedals)
                    if (isDown)
                        fail ("pedal " + juce::String (pedal.second) + "/" + juce::String (pedal.first) + " hasn't come up for " + listener->getId());
            }

            for (auto* script : counters)
            {
                // Reads a global variable of the script directly from its engine.
                const auto get = [&] (const char* name) { return static_cast<int> (script->getScriptEngine()->getRootObject().getValue (name)); };

                if (get ("down") != get ("up"))
                    fail (script->getId() + " has counted " + juce::String (get ("down")) + " keys down and " + juce::String (get ("up")) + " up");
            }
        }

        static constexpr int blockSize = 256;

        const juce::int64 seed;
        juce::Random random;
        juce::String description;
        juce::StringArray actions;
        juce::MidiBuffer midi;

        ModulatorSynth* plain = nullptr;
        // These lists don't own anything: the modules belong to the instrument. They are filled
        // while it is built and not updated later, so no action may remove a module.
        std::vector<ModulatorSynth*> layers;
        std::vector<MidiProcessor*> modules;
        std::vector<Processor*> sounds;
        std::vector<JavascriptMidiProcessor*> counters;
        std::vector<EventCounter*> listeners;

        // The keys that the player holds, which can differ from the model's notes after a panic, a
        // restart or while the layer is muted.
        std::set<std::pair<int, int>> keys;
        std::map<std::pair<int, int>, bool> pedals;         // as the instrument has heard them
        bool isLearned[2] { false, false };
        Model model;
        juce::ValueTree preset;
        const bool isTimed;             // nothing happens that waits for other threads
        bool isPlain = true, hasFailed = false;
        int numBlocks = 0;
    };
}

TEST_CASE ("every note and pedal ends, whatever is muted, bypassed, turned and learned meanwhile")
{
    // Time is checked between rounds, so one that has begun is played to its end.
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * randomTestSeconds();
    int numFailures = 0;

    // Seeds count up from that of the run. Three failed rounds are enough to stop.
    for (auto seed = randomTestSeed(); juce::Time::getMillisecondCounterHiRes() < end && numFailures < 3; ++seed)
    {
        Round round (seed);
        round.play();

        // "Arpeggiator" and "CC2Note" play at random, so that two rounds differ anyway.
        if (round.isTimed && ! round.description.contains ("Arpeggiator") && ! round.description.contains ("CC2Note"))
        {
            // Plays the same seed without real time. Only timed rounds can be compared, as in
            // others the work of other threads decides when events come.
            Round offline (seed, true);
            offline.play();

            // Both rounds have added their listeners in the same order, so equal indices belong to
            // the same layer.
            for (size_t i = 0; i < round.listeners.size(); ++i)
                if (offline.listeners[i]->history != round.listeners[i]->history)
                    round.fail ("offline " + offline.listeners[i]->getId() + " hears other notes, or at other times");
        }

        numFailures += round.hasFailed ? 1 : 0;
    }
}
