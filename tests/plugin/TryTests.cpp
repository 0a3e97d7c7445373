/*
 * Writes odd audio and MIDI files byte by byte, gives each to the modules that can load it, and
 * prints what comes of it: times, peak levels, the message shown and changes in the saved state.
 * No value is checked against a limit, so the findings are in the printed lines. One instance
 * takes the file, plays and draws itself; a second one gets only the state that the first saved.
 * After each file the first returns to the state it began with.
 */
#include <doctest/doctest.h>
#include <iostream>
#include "AllModulesData.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolReference.h"
#include "core/presets/UserPresetHandler.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/midi/MidiPlayer.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/ShownMessage.h"
#include "tests/support/TestHome.h"

using namespace orva;
using namespace orva::test;

namespace
{
const InstrumentResources allModules { allmodules::preset, allmodules::externalFiles, allmodules::userPresets, allmodules::images,
                                       allmodules::audioFiles, allmodules::sampleMaps, allmodules::midiFiles };

struct Inst
{
    Inst()
    {
        // Written before the plug-in is created, so that the link is there from its start. From
        // /x/Piano/samples the path leads to /x/AllModules/samples.
        FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES).getParentDirectory().getSiblingFile ("AllModules/samples"));
        plugin = createFrontendProcessor (allModules);
        // prepareToPlay does not set the rate and block size that the processor reports, so they
        // are given first.
        plugin->setRateAndBufferSizeDetails (48000.0, 256);
        plugin->prepareToPlay (48000.0, 256);
    }
    juce::MemoryBlock save() { juce::MemoryBlock s; plugin->getStateInformation (s); return s; }
    void open (const juce::MemoryBlock& s) { plugin->setStateInformation (s.getData(), (int) s.getSize()); }
    float play (int blocks = 60)
    {
        juce::AudioBuffer<float> audio (plugin->getTotalNumOutputChannels(), 256);
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 3);
        auto loudest = 0.0f;
        // 60 blocks of 256 at 48 kHz are 0.32 s, and the note ends after 40, at 0.21 s. Clearing
        // after each block keeps the note from starting again in the next.
        for (int i = 0; i < blocks; ++i, midi.clear())
        {
            if (i == 40) midi.addEvent (juce::MidiMessage::noteOff (1, 60), 3);
            plugin->processBlock (audio, midi);
            for (int c = 0; c < audio.getNumChannels(); ++c)
                for (int s = 0; s < 256; ++s)
                    if (const auto l = std::abs (audio.getSample (c, s)); ! (l <= loudest)) loudest = l;
        }
        return loudest;
    }
    void show()
    {
        const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditor());
        OffscreenWindow window (*editor);
        pumpMessages (10);
        window.takePicture();
    }
    std::unique_ptr<FrontendProcessor> plugin;
};

// Chunks are nested by filling one Bytes and passing it to another, so a size is known before it
// is written. The byte order is fixed on construction: RIFF needs little-endian, MIDI big-endian.
struct Bytes : juce::MemoryOutputStream
{
    explicit Bytes (bool b = false) : big (b) {}
    Bytes& t (const char* s) { write (s, std::strlen (s)); return *this; }
    Bytes& n (juce::uint32 v) { big ? writeIntBigEndian ((int) v) : writeInt ((int) v); return *this; }
    Bytes& h (int v) { big ? writeShortBigEndian ((short) v) : writeShort ((short) v); return *this; }
    // An odd chunk gets a zero byte that its size leaves out: five bytes of data are stored as
    // size 5 and six bytes.
    Bytes& c (const char* name, const juce::MemoryOutputStream& x) { t (name).n ((juce::uint32) x.getDataSize()); write (x.getData(), x.getDataSize()); if (x.getDataSize() & 1) writeByte (0); return *this; }
    bool big;
};

juce::File wav (const juce::String& name, juce::uint32 rate, int channels, int frames, int bits, std::function<void (Bytes&)> more = {}, int format = 1)
{
    Bytes f, d, b, all;
    // Stereo with 16 bits at 44100 Hz has 4 bytes a frame and 176400 a second. At a rate of
    // 4000000000 the product wraps at 32 bits, to 3115098112.
    f.h (format).h (channels).n (rate).n (rate * (juce::uint32) (channels * bits / 8)).h (channels * bits / 8).h (bits);
    // A byte pattern that repeats after 256. Read as 32-bit floats it includes values that are not
    // numbers: bytes 80 to 83 are 90 b5 da ff.
    for (int i = 0; i < frames * channels * bits / 8; ++i) d.writeByte ((char) (i * 37));
    b.t ("WAVE").c ("fmt ", f); b.c ("data", d);
    if (more) more (b);
    all.c ("RIFF", b);
    const auto file = testHome().getChildFile (name + ".wav");
    file.replaceWithData (all.getData(), all.getDataSize());
    return file;
}

std::function<void (Bytes&)> loop (juce::uint32 start, juce::uint32 end)
{
    // Nine words of header, with 60 as the root key and 1 as the number of loops, then the loop.
    // Its end is inclusive, so 0 to 999 covers 1000 frames and 5 to 5 is one frame. The positions
    // are captured by value, as this runs after loop has returned.
    return [=] (Bytes& b) { Bytes s; s.n (0).n (0).n (0).n (60).n (0).n (0).n (0).n (1).n (0); s.n (0).n (0).n (start).n (end).n (0).n (0); b.c ("smpl", s); };
}

juce::File midi (const juce::String& name, int division, const juce::MemoryBlock& track, int numTracks = 1)
{
    Bytes h (true), all (true);
    h.h (1).h (numTracks).h (division);
    all.c ("MThd", h);
    // Written without c, because MIDI tracks get no padding byte. 60000 copies of a 12-byte track
    // make a file of 1200014 bytes.
    for (int i = 0; i < numTracks; ++i) { all.t ("MTrk").n ((juce::uint32) track.getSize()); all.write (track.getData(), track.getSize()); }
    const auto file = testHome().getChildFile (name + ".mid");
    file.replaceWithData (all.getData(), all.getDataSize());
    return file;
}
}

TEST_CASE ("try files")
{
    Inst a, b;
    const auto start = a.save();
    auto& root = *a.plugin->getMainSynthChain();

    const auto check = [&] (const juce::File& file, auto&& set)
    {
        const auto t0 = juce::Time::getMillisecondCounterHiRes();
        set();
        const auto t1 = juce::Time::getMillisecondCounterHiRes();
        const auto l = a.play();
        const auto t2 = juce::Time::getMillisecondCounterHiRes();
        a.show();
        const auto t3 = juce::Time::getMillisecondCounterHiRes();
        const auto state = a.save();
        // b was never given the file, so its level and the state it saves show what the saved
        // state alone restores.
        b.open (state);
        const auto l2 = b.play();
        const auto again = b.save();
        const auto t4 = juce::Time::getMillisecondCounterHiRes();
        std::cout << file.getFileName() << ": load " << (int) (t1 - t0) << " play " << (int) (t2 - t1) << " show " << (int) (t3 - t2) << " reopen " << (int) (t4 - t3)
                  << " level " << l << " / " << l2 << (state == again ? "" : "  DIFFERENT STATE") << "  " << ShownMessage (*a.plugin).text.replace ("\n", " | ").substring (0, 200) << std::endl;
        if (state != again)
        {
            const auto x = juce::ValueTree::readFromData (state.getData(), state.getSize()).toXmlString(), y = juce::ValueTree::readFromData (again.getData(), again.getSize()).toXmlString();
            const auto xs = juce::StringArray::fromLines (x), ys = juce::StringArray::fromLines (y);
            int shown = 0;
            // Lines are compared by their index, so one inserted line makes those after it differ
            // too; at most four are shown.
            for (int i = 0; i < xs.size() && shown < 4; ++i) if (xs[i] != ys[i]) { std::cout << "    - " << xs[i].substring (0, 300) << "\n    + " << ys[i].substring (0, 300) << std::endl; ++shown; }
        }
        // Undoes the file, so that the next one does not meet what this one left.
        a.open (start);
    };

    for (const auto& file : { wav ("plain", 44100, 2, 44100, 16), wav ("rate 1", 1, 1, 1000, 16), wav ("rate 4e9", 4000000000u, 2, 44100, 16), wav ("one sample", 44100, 1, 1, 16), wav ("two samples", 44100, 1, 2, 16),
                              wav ("loop all", 44100, 1, 1000, 16, loop (0, 999)), wav ("loop back", 44100, 1, 1000, 16, loop (800, 100)), wav ("loop far", 44100, 1, 1000, 16, loop (5000, 4294967295u)), wav ("loop one", 44100, 1, 1000, 16, loop (5, 5)),
                              wav ("loop two", 44100, 1, 1000, 16, loop (5, 6)), wav ("64 channels", 44100, 64, 1000, 16), wav ("8 bit", 8000, 1, 8000, 8), wav ("32 bit float noise", 44100, 1, 8000, 32, {}, 3),
                              wav ("name\nwith \"lines\" & <tags>", 44100, 1, 1000, 16), wav (juce::String::fromUTF8 ("rtl \xe2\x80\xae gnp"), 44100, 1, 1000, 16), wav ("{EXP::x}", 44100, 1, 1000, 16), wav ("~", 44100, 1, 1000, 16) })
        check (file, [&]
        {
            for (Processor::Iterator<Processor> all (&root); auto* module = all.getNextProcessor();)
                if (auto* player = dynamic_cast<AudioSampleProcessor*> (module))
                    player->setLoadedFile (file.getFullPathName());
        });

    // The note lasts 0x60 = 96 ticks, a quarter at division 96. The lengths are given because the
    // bytes contain zeros, at which t would stop.
    const auto note = [] (juce::MemoryBlock before = {}) { Bytes t (true); t << before; t.write ("\0\x90\x3c\x64\x60\x80\x3c\0", 8); t.write ("\0\xff\x2f\0", 4); return t.getMemoryBlock(); };
    // MIDI stores the lower number as a power of two: 2 means 4, and 31 means 2^31.
    const auto sig = [&] (int n, int d) { Bytes t (true); t.write ("\0\xff\x58\4", 4); t.writeByte ((char) n); t.writeByte ((char) d); t.writeByte (24); t.writeByte (8); return note (t.getMemoryBlock()); };
    // ff ff ff 7f is the longest delta time, 268435455 ticks, so 50 of them reach 13421772750,
    // more than 32 bits hold.
    Bytes late (true); for (int i = 0; i < 50; ++i) { late.write ("\xff\xff\xff\x7f\x90\x3c\x64", 7); }
    Bytes same (true); for (int i = 0; i < 50000; ++i) { late.write ("\0\x90\x3c\x64", 4); }

    // A division with the top bit set counts in frames: 0xe728 is 25 frames a second with 40 ticks
    // each, so the note's 96 ticks take 0.096 s.
    for (const auto& file : { midi ("m plain", 96, note()), midi ("m div 0", 0, note()), midi ("m div 1", 1, note()), midi ("m smpte", 0xe728, note()), midi ("m smpte 0", 0x8000, note()), midi ("m 255 1", 96, sig (255, 0)), midi ("m 1 2^31", 96, sig (1, 31)),
                              midi ("m 1 2^255", 96, sig (1, 255)), midi ("m 0 4", 96, sig (0, 2)), midi ("m late", 96, note (late.getMemoryBlock())), midi ("m late div1", 1, note (late.getMemoryBlock())), midi ("m same", 96, note (same.getMemoryBlock())), midi ("m empty", 96, {}),
                              midi ("m 60000 tracks", 96, note(), 60000), midi ("m\nname", 96, note()) })
        check (file, [&]
        {
            for (Processor::Iterator<Processor> all (&root); auto* module = all.getNextProcessor();)
                if (auto* player = dynamic_cast<MidiPlayer*> (module))
                {
                    player->loadMidiFile ({ a.plugin.get(), file.getFullPathName(), FileHandlerBase::MidiFiles });
                    player->play (0);
                }
        });
}
