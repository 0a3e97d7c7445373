#include <cmath>
#include <doctest/doctest.h>
#include "core/controller/TempoSyncTable.h"
#include "nodes/NodeFactories.h"
#include "tests/support/player/RunLength.h"
#include "tests/units/Measures.h"
#include "tests/units/NodePlayer.h"

namespace orva::units
{

namespace
{
    const std::vector<Place> places { { "container.frame2_block", true, true }, { "container.oversample4x", false, true }, { "container.chain" },
                                      { "container.framex_block" }, { "container.fix8_block" }, { "container.split", true }, { "container.multi" }, { "container.midichain" } };

    const auto oneOver = [] (double value, const Player&) { return 1000.0 / value; };
    const auto factor = [] (double value, const Player&) { return toDecibels (value); };

    const std::vector<Row> sources
    {
        { "core.ramp > math.add.Value", "PeriodTime", { 41.7, 250 }, hertz, frequency(), {}, oneOver, { "container.chain", "container.frame2_block" } },
        { "core.tempo_sync > core.fix_delay.DelayTime", "Tempo", { 5, 8 }, milliseconds, delay(), { { "Tempo of host", 97 } }, notesOf (97) },
    };

    const std::vector<Row> rows
    {
        { "core.ramp", "PeriodTime", { 1, 2.3, 1000 }, hertz.within (0.001), frequency(), {}, oneOver },
        { "core.oscillator", "Frequency", { 20, 220, 15000 }, hertz, frequency() },
        { "core.oscillator", "Freq Ratio", { 3, 16 }, hertz, frequency(), {}, times (220) },
        { "core.fm", "FreqMultiplier", { 1, 12 }, hertz, frequency(), {}, times (440) },
        { "filters.ring_mod", "Frequency", { 20, 5000 }, hertz, frequency (0.5f), { { "Q", 9.9 } } },

        { "core.fix_delay", "DelayTime", { 1, 100, 1000 }, milliseconds, delay() },
        { "fx.haas", "Position", { 0.1, 1 }, milliseconds, delay(), {}, times (20), { "container.multi" } },
        { "meta.filter_delay", "Time", { 1, 16 }, milliseconds.within (0.0, 2.0), delay(), { { "Feedback", 0 }, { "Frequency", 1 }, { "Width", 0 } }, times (125), { "container.multi" } },
        { "dynamics.limiter", "Attack", { 1, 20, 80 }, milliseconds, delay() },
        { "stk.delay_a", "Delay", { 1, 10 }, milliseconds, delay() },
        { "stk.delay_l", "Delay", { 1, 10 }, milliseconds, delay() },

        { "core.gain", "Gain", { -60, -0.5 }, decibels, gain() },
        { "math.mul", "Value", { 0.1, 1 }, decibels, gain(), {}, factor },
        { "filters.svf_eq", "Gain", { -18, 6 }, decibels.within (0.0, 0.2), gain (1000.0, 0.05), { { "Mode", 4 } } },
        { "filters.biquad", "Gain", { -18, 6 }, decibels.within (0.0, 0.2), gain (1000.0, 0.05), { { "Mode", 4 } } },
        { "dynamics.comp", "Threshhold", { -40, -20 }, decibels.within (0.0, 0.2), level(), { { "Ratio", 4 } }, times (0.75) },
        { "dynamics.limiter", "Threshhold", { -40, -20 }, decibels.within (0.0, 0.2), level() },
        { "dynamics.gate", "Threshhold", { -40, -20 }, decibels.within (0.0, 0.3), opening(), { { "Attack", 1 }, { "Release", 1 } } },

        { "core.gain", "Smoothing", { 20, 1000 }, milliseconds, turned ("Gain", -100.0, 0.0, 0.9), {}, times (0.9) },
        { "core.ramp_envelope", "Ramp Time", { 5, 2000 }, milliseconds, reach (0.9), {}, times (0.9) },
        { "core.ramp_envelope", "Ramp Time", { 5, 100 }, milliseconds, release (0.1), {}, times (0.9) },
        { "filters.svf_eq", "Smoothing", { 0.1, 1 }, milliseconds.within (0.03), turned ("Gain", 0.0, 6.0, 1.9), { { "Mode", 2 }, { "Frequency", 5000 } }, times (900) },
        { "dynamics.envelope_follower", "Attack", { 5, 1000 }, milliseconds.within (0.03), reach (0.99) },
        { "dynamics.envelope_follower", "Release", { 5, 1000 }, milliseconds.within (0.03), step (1.0, 0.0, 0.01), { { "Attack", 1 } } },

        { "dynamics.comp", "Attack", { 5, 250 }, milliseconds.within (0.03), reach (0.1122), { { "Threshhold", -40 }, { "Ratio", 4 }, { "Release", 10 } } },
        { "dynamics.comp", "Release", { 5, 250 }, milliseconds.within (0.03, 0.5), step (1.0, 0.009, 0.002525), { { "Threshhold", -40 }, { "Ratio", 4 }, { "Attack", 10 } } },
        { "dynamics.gate", "Attack", { 5, 250 }, milliseconds.within (0.03), reach (0.632), { { "Threshhold", -40 }, { "Release", 1 } } },
        { "dynamics.gate", "Release", { 5, 250 }, milliseconds.within (0.03, 1.0), step (1.0, 0.009, 0.00331), { { "Threshhold", -40 }, { "Attack", 1 } } },

        { "filters.one_pole", "Frequency", { 100, 1000 }, hertz.within (0.1), cutoff (5.0) },
        { "filters.svf", "Frequency", { 100, 8000 }, hertz.within (0.03), peak(), { { "Q", 9 } } },
        { "filters.svf_eq", "Frequency", { 100, 8000 }, hertz.within (0.05), peak(), { { "Mode", 4 }, { "Gain", 12 }, { "Q", 4 } } },
        { "filters.biquad", "Frequency", { 100, 8000 }, hertz.within (0.05), cutoff (5.0) },
        { "filters.linkwitzriley", "Frequency", { 100, 8000 }, hertz.within (0.03), cutoff (5.0, -6.02) },
        { "filters.ladder", "Frequency", { 100 }, hertz.within (0.15), peak(), { { "Q", 7 } } },
    };
}

TEST_CASE ("nodes: what is set is heard")
{
    const auto hearIn = [] (const std::vector<Row>& table, const Place& place)
    {
        hear (table, place.container, [&] (auto& type, double rate, int blockSize) { return std::make_unique<NodePlayer> (type, rate, blockSize, place); });
    };

    for (const auto& place : places)
        if (place.isTypical || test::isLongRun())
            hearIn (rows, place);

    for (const auto* container : { "container.chain", "container.frame2_block", "container.modchain" })
        hearIn (sources, { container, true });
}

TEST_CASE ("nodes: each setting that speaks of a unit is in the table")
{
    const juce::StringArray units { "Time", "Freq", "Gain", "Smooth", "Attack", "Release", "Thres", "Delay", "Interval", "Tempo" };

    const juce::StringArray without { "core.smoother.SmoothingTime", "core.timer.Interval", "core.fm.Frequency",                                    // other tests hear them; notes set the frequency
                                      "meta.tremolo.Frequency", "meta.filter_delay.Frequency", "meta.width_bandpass.Frequency", "meta.width_bandpass.Smoothing",
                                      "meta.transient_designer.Analysis Gain", "meta.transient_designer.Attack", "meta.transient_designer.Release",  // places on a scale
                                      "fx.phase_delay.Frequency", "filters.allpass.Frequency", "filters.moog.Frequency", "core.fix_delay.FadeTime",  // turn the phase, and more; samples
                                      "stk.formswep.Frequency", "stk.jc_rev.Reverb Time", "stk.prc_rev.Reverb Time", "stk.chorus.Frequency", "stk.plucked.Frequency", "stk.plucked.Release", "stk.guitar.Frequency", "stk.guitar.Release",
                                      "dynamics.limiter.Release" };
    juce::StringArray missing;

    for (const auto* factory : scriptnode::getNodeFactories())
        for (const auto& item : factory->getItems())
        {
            const auto path = factory->getId() + "." + item.id;
            const scriptnode::test::TestGraph graph ({ path });

            for (const auto& parameter : graph.network->getNodes().front()->getParameters())
            {
                const auto setting = parameter->getParameterId(), name = path + "." + setting;
                const auto isRow = [&] (const Row& row) { return row.type.upToFirstOccurrenceOf (" ", false, false) == path && row.setting == setting; };
                const auto isMeasured = std::any_of (rows.begin(), rows.end(), isRow) || std::any_of (sources.begin(), sources.end(), isRow);

                // All filters have these from FilterNodeBase
                if (path.startsWith ("filters.") && (setting == "Gain" || setting == "Smoothing"))
                    continue;

                if (! isMeasured && ! without.contains (name) && std::any_of (units.begin(), units.end(), [&] (auto& unit) { return setting.contains (unit); }))
                    missing.add (name);
            }
        }

    CHECK (missing.joinIntoString (", ") == "");
}

} // namespace orva::units
