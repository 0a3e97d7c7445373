#include "tests/nodes/EveryModule.h"
#include "core/data/LookupTableProcessor.h"
#include "core/data/SliderPackProcessor.h"
#include "core/effects/RoutableProcessor.h"
#include "core/tree/ProcessorIterator.h"
#include "tests/support/Messages.h"

using namespace orva;
using namespace orva::test;
using namespace orva::test::modules;

namespace
{
    /** Numbers may come back with a rounding error. Returns the first difference, or nothing. */
    juce::String compareStates (const juce::ValueTree& a, const juce::ValueTree& b)
    {
        const auto name = a[juce::Identifier ("ID")].toString() + "." + a.getType().toString();

        if (a.getType() != b.getType() || a.getNumProperties() != b.getNumProperties() || a.getNumChildren() != b.getNumChildren())
            return name + " has other parts";

        for (int i = 0; i < a.getNumProperties(); ++i)
        {
            const auto id = a.getPropertyName (i);
            const auto x = a[id].toString(), y = b[id].toString();

            if (id.toString() == "Duplicate")       // tells what else the process has loaded
                continue;

            if (x != y && ! (x.containsOnly ("0123456789.-e") && std::abs (x.getDoubleValue() - y.getDoubleValue()) <= 1.0e-5 * (1.0 + std::abs (x.getDoubleValue()))))
                return name + "." + id.toString() + ": " + x + " and " + y;
        }

        for (int i = 0; i < a.getNumChildren(); ++i)
            if (const auto difference = compareStates (a.getChild (i), b.getChild (i)); difference.isNotEmpty())
                return difference;

        return {};
    }

    std::string compareStates (const Player& a, const Player& b)
    {
        return compareStates (a.module->exportAsValueTree(), b.module->exportAsValueTree()).toStdString();
    }

    /** What controls show: attributes, also those that no state holds, but not those that only display something. */
    std::string compareAttributes (const Player& a, const Player& b)
    {
        juce::StringArray different;

        for (int i = 0; i < getNumAttributes (*a.module); ++i)
            if (const auto* control = a.place.type->find (a.module->getIdentifierForParameterIndex (i).toString()); control == nullptr || control->canMove())
                if (const auto x = a.module->getAttribute (i), y = b.module->getAttribute (i); std::abs (x - y) > 1.0e-4f * (1.0f + std::abs (x)))
                    different.add (a.module->getIdentifierForParameterIndex (i).toString() + ": " + juce::String (x) + " and " + juce::String (y));

        return different.joinIntoString (", ").toStdString();
    }

    void playBoth (Player& a, Player& b, double seconds, const juce::MidiBuffer& song = {})
    {
        a.play (seconds, song);
        b.play (seconds, song);
    }

    /** Some modules and samples play notes without an end. */
    juce::MidiBuffer endAllSound()
    {
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::allSoundOff (1), 0);
        return midi;
    }

    /** What moves by itself begins anew with the host. The modules of a container hear no notes with which they could. */
    void bringInStep (Player& a, Player& b)
    {
        for (auto* player : { &a, &b })
            if (! player->place.type->keeps (steadiness) || player->place.isInContainer)
                player->instance.prepareForPlayback (player->rate, 1024);
    }

    /** What the module and all below show of the sound. */
    std::string describeDisplays (Processor& target)
    {
        juce::StringArray lines;

        for (Processor::Iterator<Processor> modules (&target); auto* module = modules.getNextProcessor();)
        {
            CAPTURE (module->getId().toStdString());
            CHECK (module->getDisplayLevel() == 0.0f);
            lines.add (module->getId());

            if (const auto* tables = dynamic_cast<LookupTableProcessor*> (module))
                lines.add (juce::String (tables->getLastReadPosition().position));

            if (auto* packs = dynamic_cast<SliderPackProcessor*> (module))
                for (int i = 0; i < packs->getNumSliderPacks(); ++i)
                    lines.add (juce::String (packs->getSliderPackData (i)->getDisplayedIndex()));
        }

        return lines.joinIntoString (" ").toStdString();
    }

    /** Presets may bring another value for a controller that nobody has moved. */
    void moveControllers (Player& a, Player& b)
    {
        juce::MidiBuffer controllers;
        controllers.addEvent (juce::MidiMessage::pitchWheel (1, 8192), 0);
        controllers.addEvent (juce::MidiMessage::controllerEvent (1, 1, 64), 0);
        playBoth (a, b, 0.1, controllers);
    }

    /** What both play once they have come to rest. An LFO glides into its first note from wherever it was, and one that it moves into the second. */
    float compareAtRest (Player& a, Player& b, int seed)
    {
        playBoth (a, b, 0.1, endAllSound());

        for (const auto rest : { 0.5, 5.0 })
        {
            playBoth (a, b, 0.3, getChord (true));
            playBoth (a, b, 0.5, getChord (false));
            playBoth (a, b, rest, endAllSound());
        }

        bringInStep (a, b);

        const auto held = getDifference (a.play (0.8, getChord (true)), b.play (0.8, getChord (true)));
        playBoth (a, b, 0.1, getChord (false));

        const auto song = makeSong (a.rate, seed);
        return juce::jmax (held, getDifference (a.play (1.3, song), b.play (1.3, song)));
    }

    /** Voices and samples are made anew on another thread. */
    void waitFor (Player& a, Player& b)
    {
        CHECK (waitUntil ([&] { playBoth (a, b, 0.02); return a.instance.getKillStateHandler().getNumTickets() == 0; }));
    }
}

TEST_CASE ("Every module: opens as it was saved, whatever it has played before")
{
    forEachModule (all, 4, [] (Player& saved, const Place& place, int seed)
    {
        auto random = createRandom (seed);

        // The same modules in its chains, and other values. One of four is a new instance.
        Player opened (place, (seed + 2) % 4);
        opened.module->rememberStart();

        for (const auto& control : place.type->controls)
            if (control.isFixed() && ! juce::StringArray { "SampleStartMod", "UnisonoVoiceAmount", "FreezeMode" }.contains (control.name) && random.nextInt (3) == 0)   // which are random, or hold old sound
                saved.set (control, control.elsewhere);

        saved.drawAnew (random);

        if (seed != 2)
            opened.drawAnew (random);

        playBoth (saved, opened, 1.3, makeSong (44100.0, seed + 2));
        const auto other = opened.module->exportState (true);

        for (const auto& state : { saved.module->exportState (true), other, saved.module->exportState (true) })
        {
            opened.module->restoreState (state);
            waitFor (opened, saved);
            CHECK (compareStates (opened.module->exportState (true), state) == "");
        }

        CHECK (compareAttributes (saved, opened) == "");

        for (const auto isBypassed : { true, false })
        {
            saved.module->setBypassed (isBypassed, juce::dontSendNotification);
            opened.module->restoreState (saved.module->exportState (true));
            CHECK (opened.module->isBypassed() == isBypassed);
        }

        waitFor (opened, saved);

        if (! place.type->keeps (opening))
            return;

        moveControllers (saved, opened);
        CHECK (compareAtRest (saved, opened, seed + 1) < place.type->afterRest);

        // What is chosen once more changes nothing, wherever the wheels are.
        opened.module->restoreState (opened.module->exportState (true));
        waitFor (opened, saved);
        CHECK (compareAtRest (saved, opened, seed + 2) < place.type->afterRest);
    });
}

TEST_CASE ("Every module: a control that is turned there and back leaves no trace")
{
    forEachModule (all, 2, [] (Player& first, const Place& place, int seed)
    {
        const auto check = [&] (const std::string& what, auto&& turn)
        {
            CAPTURE (what);
            Player turned (place, seed), twin (place, seed);

            for (auto* player : { &turned, &twin })
            {
                auto random = createRandom (seed);
                player->drawAnew (random);
            }

            playBoth (turned, twin, 0.2, getChord (true));

            // There, further, and back to where the other one still is
            for (int step = 0; step < 3; ++step)
            {
                turn (turned, twin, step);
                playBoth (turned, twin, 0.1);
            }

            playBoth (turned, twin, 0.5, getChord (false));
            waitFor (turned, twin);
            CHECK (compareStates (turned, twin) == "");
            CHECK (compareAttributes (turned, twin) == "");

            if (place.type->keeps (returning))
                CHECK (compareAtRest (turned, twin, seed + 1) < place.type->afterRest);
        };

        for (int i = 0; i < getNumAttributes (*first.module); ++i)
        {
            const auto name = first.module->getIdentifierForParameterIndex (i).toString();
            const auto* known = place.type->find (name);
            const auto control = known != nullptr ? *known : toggle ("");

            if (name.isNotEmpty() && control.canMove())
                check (name.toStdString(), [&] (Player& player, Player& twin, int step)
                {
                    const auto there = control.isFixed() ? control.elsewhere : step == 0 ? control.low : control.high;
                    player.module->setAttribute (i, step < 2 ? there : twin.module->getAttribute (i), juce::dontSendNotification);
                });
        }

        if (const auto* modulation = dynamic_cast<Modulation*> (first.module))
            check (intensity.name, [value = modulation->getIntensity()] (Player& player, Player&, int step) { player.set (intensity, step < 2 ? 0.0f : value); });

        if (auto* routable = dynamic_cast<RoutableProcessor*> (first.module))
        {
            const auto numChannels = routable->getMatrix().getNumSourceChannels();
            check ("channels", [&] (Player& player, Player&, int step)
            {
                dynamic_cast<RoutableProcessor&> (*player.module).getMatrix().setNumSourceChannels (step < 2 ? 4 : numChannels, juce::sendNotification);
            });
        }
    });
}

TEST_CASE ("Every module: what was off sounds as if it had been on, shows nothing meanwhile and leaves what it moved alone")
{
    const auto move = [] (juce::MidiBuffer song, int value)
    {
        song.addEvent (juce::MidiMessage::pitchWheel (1, 128 * value), 10);
        song.addEvent (juce::MidiMessage::channelPressureChange (1, value), 10);

        for (const auto controller : { 1, 7, 11, 64, 74 })
            song.addEvent (juce::MidiMessage::controllerEvent (1, controller, value), 10);

        return song;
    };

    forEachModule (resting, 2, [&move] (Player& first, const Place& place, int seed)
    {
        // The module itself, the chain that it is in, and those that it has
        const auto find = [] (Player& player, int index) -> Processor*
        {
            if (index == 0)
                return player.module;

            if (index == 1 && ! player.isSynth())
                return player.module->getParentProcessor();

            index -= player.isSynth() ? 1 : 2;
            return index < player.module->getNumInternalChains() ? player.module->getChildProcessor (index) : nullptr;
        };

        for (int i = 0; find (first, i) != nullptr; ++i)
        {
            CAPTURE (find (first, i)->getId().toStdString());
            Player switched (place, seed), twin (place, seed), without (place, seed);
            auto& target = *find (switched, i);
            find (without, i)->setBypassed (true, juce::dontSendNotification);

            const auto play = [&] (double seconds, const juce::MidiBuffer& song = {})
            {
                playBoth (switched, twin, seconds, song);
                without.play (seconds, song);
            };

            play (0.4, getChord (true));
            target.setBypassed (true, juce::dontSendNotification);
            play (0.3, move ({}, 90));
            const auto shown = describeDisplays (target);
            play (0.3, move (getChord (false), 100));
            play (0.3, move (getChord (true), 30));
            CHECK (describeDisplays (target) == shown);

            play (2.0, getChord (false));
            bringInStep (switched, without);
            CHECK (getDifference (switched.play (0.8, getChord (true)), without.play (0.8, getChord (true))) < 0.001f);
            twin.play (0.8, getChord (true));
            play (0.3, getChord (false));

            target.setBypassed (false, juce::dontSendNotification);
            playBoth (switched, twin, 4.0, endAllSound());

            // An LFO glides into its first note from where it was. That may be elsewhere if its speed is modulated, or its synthesiser was off.
            if (&target == switched.synth || juce::String (place.type->id) == "LFO")
            {
                playBoth (switched, twin, 0.3, getChord (true));
                playBoth (switched, twin, 2.0, getChord (false));
            }

            bringInStep (switched, twin);
            CHECK (getDifference (switched.play (0.8, getChord (true)), twin.play (0.8, getChord (true))) < place.type->afterRest);
        }
    });
}
