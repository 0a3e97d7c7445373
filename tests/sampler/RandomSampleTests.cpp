/*
 * Plays samples with random properties through a whole sampler and compares the result with audio
 * computed straight from those properties. playRandomSamples cuts long signals into samples that
 * follow one another, gives the sampler a copy of their properties and edits that copy piece by
 * piece. It then renders blocks with random notes, while RandomSample adds what each note should
 * sound like to a second buffer. Both sides need the same properties before the first note, so the
 * edits are delivered before playing begins. The choices in a run come from one generator, whose
 * seed repeats it.
 */
#include <doctest/doctest.h>
#include <numeric>
#include "core/modulation/ModulatorChain.h"
#include "modules/modulators/SimpleEnvelope.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

namespace
{

using Recordings = std::vector<const juce::AudioBuffer<float>*>;

/** A sample with properties at random, and what a note makes of them, computed without any of the sampler. */
struct RandomSample
{
    RandomSample (const Recordings& all, int offset, int sampleLength, bool monolith, juce::Random& r)
        : length (sampleLength), isMonolith (monolith), rate (monolith ? 22050.0 * (1 + r.nextInt (4)) : 44100.0),
          node (SamplerInstance::makeSample (getFileName (offset, 0), { { "MonolithOffset", offset }, { "MonolithLength", length }, { "SampleRate", rate } }))
    {
        for (int mic = 0; mic < (int) all.size(); ++mic)
        {
            const auto& source = *all[(size_t) mic];
            auto& audio = mics.emplace_back (source.getNumChannels(), length);

            for (int channel = 0; channel < audio.getNumChannels(); ++channel)
                audio.copyFrom (channel, 0, source, channel, offset, length);

            if (all.size() > 1)
                node.appendChild ({ "file", { { "FileName", "{PROJECT_FOLDER}" + getFileName (offset, mic) } } }, nullptr);
        }

        // The peak below is that of the range between SampleStart and SampleEnd, so these have to
        // be drawn first.
        change (r);

        const auto peak = std::accumulate (mics.begin(), mics.end(), 0.0f, [&] (float p, auto& audio) { return juce::jmax (p, audio.getMagnitude (get ("SampleStart"), get ("SampleEnd") - get ("SampleStart"))); });

        if (peak > 0.1f && r.nextInt (3) == 0)
        {
            node.setProperty ("Normalized", 1, nullptr);
            normalisation = 1.0 / peak;
        }
    }

    static juce::String getFileName (int offset, int mic)     { return juce::String (offset) + "_" + juce::String (mic) + ".wav"; }

    // Draws values that fit together: 0 <= SampleStart < SampleEnd <= length and LoopStart <
    // LoopEnd <= SampleEnd. The loop may still begin or even end before SampleStart. With a length
    // of 1000 and a start of 400, the end is one of 401 to 1000.
    void change (juce::Random& r)
    {
        const auto maybe = [&] (int value) { return r.nextBool() ? value : 0; };
        const int start = maybe (r.nextInt (length)), end = r.nextBool() ? length : start + 1 + r.nextInt (length - start);
        const auto startMod = r.nextInt (end - start);      // not a multiple of 127, or rounding would decide where a note starts
        const auto loopStart = r.nextInt (end), lowKey = r.nextInt (100);

        // The braces are evaluated from left to right, so a seed gives each property the same
        // value every time. The two velocity fades can overlap, which getGain has to settle.
        for (const auto& [id, value] : SamplerInstance::Properties {
                 { "Root", juce::jlimit (0, 127, lowKey + r.nextInt (24) - 6) }, { "LoKey", lowKey }, { "HiKey", lowKey + r.nextInt (128 - lowKey) },
                 { "LoVel", r.nextInt (40) }, { "HiVel", 80 + r.nextInt (48) }, { "LowerVelocityXFade", maybe (r.nextInt (30)) }, { "UpperVelocityXFade", maybe (r.nextInt (30)) },
                 { "SampleStart", start }, { "SampleEnd", end }, { "SampleStartMod", maybe (startMod % 127 == 0 ? startMod + 1 : startMod) },
                 { "LoopEnabled", maybe (1) }, { "LoopStart", loopStart }, { "LoopEnd", loopStart + 1 + r.nextInt (r.nextBool() ? end - loopStart : juce::jmin (300, end - loopStart)) },
                 { "LoopXFade", maybe (r.nextInt (10000)) }, { "Reversed", r.nextInt (6) == 0 },
                 { "Volume", r.nextInt (30) - 24 }, { "Pan", maybe (r.nextInt (201) - 100) }, { "Pitch", maybe (r.nextInt (201) - 100) } })
            node.setProperty (id, value, nullptr);
    }

    int get (const char* id) const      { return node[id]; }

    /** The sample at each whole position, as a function that is quick to call. */
    auto makeReader (const juce::AudioBuffer<float>& audio) const
    {
        // The properties are looked up once here instead of for each frame. A loop that ends at or
        // before SampleStart counts as none. The function refers to audio, which has to outlive
        // it. In a monolith the last frame of a loop fade reaches full gain, as 500 frames are
        // divided by 499; in a file of its own they are divided by 500.
        return [&audio, start = get ("SampleStart"), end = get ("SampleEnd"), isLooping = get ("LoopEnabled") == 1 && get ("LoopEnd") > get ("SampleStart"), isReversed = get ("Reversed") == 1,
                loopStart = get ("LoopStart"), loopEnd = get ("LoopEnd"), longestFade = get ("LoopXFade"), lastOfFade = isMonolith ? 1 : 0] (int channel, juce::int64 position)
        {
            const auto* source = audio.getReadPointer (juce::jmin (channel, audio.getNumChannels() - 1));
            const auto at = [&] (juce::int64 i) { return i < end ? (double) source[i] : 0.0; };

            if (isReversed)
            {
                // Position 0 is the last frame of the range, and the loop is ignored. The gain
                // falls to zero towards the end: with 2000 frames in a file of their own, position
                // 1749 is 250 frames from the last one and gets 250 / 500 = 0.5.
                const auto fade = juce::jmin (500, end - start);
                return position >= end - start ? 0.0 : at (end - 1 - position) * juce::jmin (1.0, (double) (end - 1 - position - start) / juce::jmax (1, fade - lastOfFade));
            }

            position += start;

            // With a loop from 100 to 400, position 950 becomes 100 + 850 % 300 = 350.
            if (isLooping && position >= loopEnd)
                position = loopStart + (position - loopStart) % (loopEnd - loopStart);

            // The fade mixes in what lies before the loop, so it can't be longer than that. A
            // LoopStart of 0 leaves no fade.
            const auto fade = juce::jmin (longestFade, loopEnd - loopStart, loopStart);
            const auto faded = position - (loopEnd - fade);

            if (! isLooping || faded < 0)
                return at (position);

            // With a loop from 1000 to 3000 and a fade of 200 in a file of its own, position 2900
            // mixes half of frame 900 with half of frame 2900. The fade thus arrives just before
            // frame 1000, where the loop goes on.
            const auto gain = (double) faded / juce::jmax (1, fade - lastOfFade);
            return gain * at (loopStart - fade + faded) + (1.0 - gain) * at (position);
        };
    }

    double getGain (int velocity, int channel) const
    {
        // Pan -100, 0 and 100 give angles of 0, pi / 4 and pi / 2, so that the middle leaves both
        // channels at 1 and a side gets 1.41.
        const auto angle = (get ("Pan") + 100) * juce::MathConstants<double>::pi / 400.0;
        const auto gain = normalisation * std::pow (10.0, get ("Volume") / 20.0) * std::sqrt (2.0) * (channel == 0 ? std::cos (angle) : std::sin (angle));
        const int fromBottom = velocity - get ("LoVel"), fromTop = get ("HiVel") - velocity;

        // The upper fade wins where both apply. With HiVel 100 and a fade of 20, velocity 90 gives
        // 0.5 and velocity 100 still gives 1 / 20, while the lower fade does begin at 0. The
        // velocity has to be in range, or a lower fade of 0 would be divided by.
        return gain * (fromTop <= get ("UpperVelocityXFade") && get ("UpperVelocityXFade") > 0 ? (double) juce::jmax (1, fromTop) / get ("UpperVelocityXFade")
                        : fromBottom < get ("LowerVelocityXFade") ? (double) fromBottom / get ("LowerVelocityXFade") : 1.0);
    }

    /** Returns how far the sound may be away: samples of a monolith have 16 bits. */
    double addNote (juce::AudioBuffer<float>& output, int time, int key, int velocity, double hostRate) const
    {
        if (key < get ("LoKey") || key > get ("HiKey") || velocity < get ("LoVel") || velocity > get ("HiVel"))
            return 0.0;

        // The ratio is capped before and after Pitch is applied: a ratio of 20 with a Pitch of
        // -100 gives 16 * 0.944 = 15.1, where a single cap at the end would give 16.
        const auto step = juce::jmin (16.0, juce::jmin (16.0, std::exp2 ((key - get ("Root")) / 12.0) * rate / hostRate) * std::exp2 ((float) get ("Pitch") / 1200.0f));
        const auto offset = (int) ((float) get ("SampleStartMod") * ((float) velocity / 127.0f));

        for (int i = 0; i < 2 * (int) mics.size(); ++i)
        {
            const auto read = makeReader (mics[(size_t) i / 2]);
            const auto channel = i % 2;
            const auto gain = getGain (velocity, channel);
            double position = offset;

            for (int t = time; t < output.getNumSamples(); ++t, position += step)
            {
                const auto before = (juce::int64) position;
                const auto fraction = position - (double) before;
                output.addSample (channel, t, (float) (gain * ((1.0 - fraction) * read (channel, before) + fraction * read (channel, before + 1))));
            }
        }

        return 2e-4 * (double) mics.size() * juce::jmax (getGain (velocity, 0), getGain (velocity, 1));
    }

    // Members are initialised in this order, and the initialiser of node reads length and rate, so
    // these have to stay before it.
    int length;
    std::vector<juce::AudioBuffer<float>> mics;
    bool isMonolith;
    double rate, normalisation = 1.0;
    juce::ValueTree node;
};

void playRandomSamples (juce::Random& r)
{
    SamplerInstance f;
    const auto isMonolith = r.nextBool();
    static const juce::AudioBuffer<float> signals[] { olac::test::makeSignal (1, 200000), olac::test::makeSignal (2, 200000) };
    Recordings mics { &signals[r.nextInt (2)] };

    if (r.nextBool())
        mics.push_back (&signals[r.nextInt (2)]);

    juce::ValueTree map ("samplemap", { { "ID", "Map" }, { "SaveMode", isMonolith ? 2 : 0 }, { "MicPositions", mics.size() > 1 ? "Close;Room;" : ";" } });
    std::vector<RandomSample> samples;

    // An offset below 150000 leaves at least 50000 of the 200000 frames, so the cut below never
    // makes a sample shorter than 50.
    for (int offset = 0, length = 0; offset < 150000; offset += length)
    {
        length = 50 + r.nextInt (r.nextInt (4) == 0 ? 3000 : 100000);
        length = juce::jmin (length, signals[0].getNumSamples() - offset);
        samples.emplace_back (mics, offset, length, isMonolith, r);

        for (int mic = 0; mic < (int) mics.size(); ++mic)
            f.folder.addWave (RandomSample::getFileName (offset, mic), samples.back().mics[(size_t) mic]);

        map.appendChild (samples.back().node.createCopy(), nullptr);
    }

    for (size_t mic = 0; mic < mics.size(); ++mic)
        f.folder.addMonolith ("Map.ch" + juce::String (mic + 1), *mics[mic]);

    f.sampler->setAttribute (ModulatorSampler::PreloadSize, std::array { 8192.0f, 0.0f, -1.0f, 2048.0f, 20000.0f }[(size_t) r.nextInt (5)], juce::dontSendNotification);
    f.sampler->loadEmbeddedValueTree (map);
    f.sampler->getGainChain()->getHandler()->getProcessor (0)->setAttribute (SimpleEnvelope::Attack, 0.0f, juce::dontSendNotification);
    addModule (dynamic_cast<ModulatorChain&> (*f.sampler->getChildProcessor (ModulatorSampler::SampleStartModulation)), "Velocity", "Start");

    // Somebody edits the samples, one property after the other.
    auto& dispatcher = f.instance.getLockFreeDispatcher();
    dispatcher.setOfflineBlock (LockFreeDispatcher::OfflineBlock::beginning);

    for (int i = 0; i < (int) samples.size(); ++i)
    {
        auto& sample = samples[(size_t) i];

        if (r.nextBool())
            sample.change (r);

        // Each property is set once, in random order, so the map passes through states that don't
        // fit together: when 0 to 1000 becomes 5000 to 9000, the start can move first and lie
        // behind the end. Only the last state is compared.
        for (auto left = sample.node.createCopy(); left.getNumProperties() > 0;)
        {
            const auto id = left.getPropertyName (r.nextInt (left.getNumProperties()));
            f.getMap().getData().getChild (i).setProperty (id, left[id], nullptr);
            left.removeProperty (id, nullptr);

            if (r.nextInt (10) == 0)
                dispatcher.deliver();
        }
    }

    dispatcher.deliver();

    const auto hostRate = std::array { 44100.0, 48000.0, 96000.0 }[(size_t) r.nextInt (3)];
    f.instance.setNonRealtime (true);       // the disk is never late
    f.instance.prepareForPlayback (hostRate, 512);

    juce::AudioBuffer<float> played (2, 60000), expected (2, 60000);
    expected.clear();
    std::set<int> keys;
    auto tolerance = 1e-4;

    for (int time = 0, size = 0; time < played.getNumSamples(); time += size)
    {
        // Sizes and positions are multiples of 8. As 60000 is one too, the last block has at least
        // 8 frames and size / 8 is never 0.
        size = juce::jmin (played.getNumSamples() - time, 8 * (1 + r.nextInt (64)));
        const auto key = r.nextInt (128), velocity = 1 + r.nextInt (127), position = 8 * r.nextInt (size / 8);
        juce::MidiBuffer midi;

        // The insertion stands last, so that a key is used up only by a note that plays.
        if (r.nextInt (8) == 0 && keys.size() < 10 && keys.insert (key).second)
        {
            midi.addEvent (juce::MidiMessage::noteOn (1, key, (juce::uint8) velocity), position);

            for (const auto& sample : samples)
                tolerance += sample.addNote (expected, time + position, key, velocity, hostRate);
        }

        juce::AudioBuffer<float> block (played.getArrayOfWritePointers(), 2, time, size);
        f.instance.renderBlock (block, midi);
    }

    checkSameAudio (played, expected, juce::Decibels::gainToDecibels (tolerance));
}

} // namespace

TEST_CASE ("samples with any properties sound as these say, also when they were edited")
{
    juce::Random random (randomTestSeed());
    const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) (1000.0 * randomTestSeconds());

    while (juce::Time::getMillisecondCounter() < end)
    {
        // A failure reports the seed of its own run, which can then be repeated without the runs
        // before it.
        const auto seed = random.nextInt64();
        CAPTURE (seed);
        juce::Random r (seed);
        playRandomSamples (r);
    }
}
