#include "nodes/algorithm/WrapperNode.h"
#include "nodes/patch/CompilerCacheFolder.h"
#include "nodes/patch/SoulPatch.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

using namespace scriptnode;
using core::SoulPatch;
using scriptnode::test::TestGraph;

namespace
{

SoulPatch& getPatch (const TestGraph& graph)
{
    return static_cast<SoulPatch&> (static_cast<WrapperNode&> (graph.getNode ("soul")).getAlgorithm());
}

void loadPatch (const TestGraph& graph, const juce::String& text)
{
    static int number = 0;
    const auto file = orva::test::testHome().getChildFile (juce::String (++number) + ".soulpatch");
    file.replaceWithText (text);
    graph.getNode ("soul").setNodeProperty ("SoulPatch", file.getFullPathName());
}

/** The value that samples of 0.5 get. */
float render (TestGraph& graph, int voice = ScriptNetwork::allVoices)
{
    TestGraph::Sound sound (2, 64);

    for (int c = 0; c < 2; ++c)
        juce::FloatVectorOperations::fill (sound.getWritePointer (c), 0.5f, 64);

    graph.process (sound, voice);
    CHECK (sound.getSample (0, 0) == sound.getSample (1, 63));
    return sound.getSample (0, 0);
}

/** At once. */
void setBypassed (const TestGraph& graph, bool shouldBeBypassed)
{
    const auto& node = graph.getNode ("soul");
    const NetworkEdit edit (node.getLink());
    juce::ValueTree (node.getValueTree()).setProperty (PropertyIds::BypassRampTimeMs, 0.0, nullptr).setProperty (PropertyIds::Bypassed, shouldBeBypassed, nullptr);
}

void installLibrary()
{
    const auto desktop = LibraryHolder::getNamedFile().getParentDirectory();
    REQUIRE (desktop.isAChildOf (orva::test::testHome()));
    REQUIRE (desktop.createDirectory().wasOk());
    REQUIRE (juce::File (ORVA_TEST_PATCH_LIBRARY).copyFileTo (LibraryHolder::getNamedFile().withFileExtension ("so")));
}

} // namespace

TEST_CASE ("Patches: without a library the sound passes, and the node says what is missing")
{
    TestGraph graph ({ "core.soul" });
    CHECK (render (graph) == 0.5f);
    CHECK (getPatch (graph).getState() == SoulPatch::State::error);
    CHECK (getPatch (graph).getErrorMessage().startsWith ("Can't find Soul DLL at /"));
}

TEST_CASE ("Patches: a patch plays with its parameters, and another one takes over")
{
    installLibrary();
    TestGraph graph ({ "core.soul" });
    CHECK (getPatch (graph).getErrorMessage() == "Can't find soul patch soul/patch.soulpatch");

    loadPatch (graph, "gain 2 2 Gain");
    CHECK (getPatch (graph).getErrorMessage() == "");
    CHECK (getPatch (graph).getState() == SoulPatch::State::ready);
    CHECK (render (graph) == 0.0f);
    graph.set ("soul", "Gain", 1.5);
    CHECK (render (graph) == 0.75f);

    loadPatch (graph, "gain 1 2 Gain Offset");
    CHECK (render (graph) == 0.75f);
    graph.set ("soul", "Offset", 0.25);
    CHECK (render (graph) == 1.0f);

    // A patch that can't be played leaves the sound as it was.
    for (const auto& [text, error] : { std::pair { "gain 2 1", "Channel mismatch: 2/1. Expected: 2/2" }, { "nonsense", "Can't create SOUL patch from " } })
    {
        loadPatch (graph, text);
        CHECK (getPatch (graph).getState() == SoulPatch::State::error);
        CHECK (getPatch (graph).getErrorMessage().startsWith (error));
        CHECK (render (graph) == 1.0f);
    }

    // A patch that fails while it plays leaves the sound alone.
    loadPatch (graph, "gain 2 2 Broken Offset");
    CHECK (render (graph) == 0.5f);
    CHECK (getPatch (graph).getState() == SoulPatch::State::error);

    loadPatch (graph, "gain 2 2 Gain");
    CHECK (graph.getNode ("soul").getParameters().size() == 1);

    // The patch plays after a restore, and at another sample rate.
    TestGraph restored (graph.network->copyTree());
    CHECK (render (restored) == 0.75f);
    restored.network->prepareToPlay (48000.0, 128);
    CHECK (render (restored) == 0.75f);
    CHECK (getPatch (restored).getState() == SoulPatch::State::ready);
}

TEST_CASE ("Patches: each voice has a player, and hears its own notes")
{
    installLibrary();
    TestGraph graph ({ "core.soul" }, true);
    loadPatch (graph, "gain 0 2");
    graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
    OrvaEvent lateNote (OrvaEvent::Type::NoteOn, 72, 100);
    lateNote.setTimeStamp (100);        // behind the piece that is rendered next
    graph.network->startVoice (200, lateNote);
    CHECK (render (graph, 200) == 72.0f);
    CHECK (render (graph, 3) == 60.0f);
}

TEST_CASE ("Patches: a patch that takes over plays the notes that are held, and no others")
{
    installLibrary();

    for (const auto voice : { ScriptNetwork::allVoices, 3 })
    {
        TestGraph graph ({ "core.soul" }, voice != ScriptNetwork::allVoices);
        graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, 100 });

        for (int i = 0; i < 2; ++i)
        {
            loadPatch (graph, "gain 0 2");
            CHECK (render (graph, voice) == 60.0f);
        }

        graph.network->handleEvent ({ OrvaEvent::Type::NoteOff, 60, 0 }, voice);
        loadPatch (graph, "gain 0 2");
        CHECK (render (graph, voice) == 0.0f);
    }
}

TEST_CASE ("Patches: a note after a long time without sound plays, and no earlier one ends it")
{
    installLibrary();
    TestGraph graph ({ "core.soul" }, true);
    loadPatch (graph, "gain 0 2");
    render (graph, 3);
    setBypassed (graph, true);

    for (int i = 0; i < 100; ++i)
    {
        graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, static_cast<uint8_t> (30 + i % 50), 100 });
        graph.network->handleEvent ({ OrvaEvent::Type::Controller, 1, static_cast<uint8_t> (i) }, 3);
        graph.network->handleEvent ({ OrvaEvent::Type::NoteOff, static_cast<uint8_t> (30 + i % 50), 0 }, 3);
    }

    setBypassed (graph, false);
    graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
    CHECK (render (graph, 3) == 60.0f);
    CHECK (render (graph, 3) == 60.0f);
}

TEST_CASE ("Patches: after a bypass the notes that are held begin, and none that are past")
{
    installLibrary();
    TestGraph graph ({ "core.soul" });
    loadPatch (graph, "gain 0 2");
    setBypassed (graph, true);

    const auto play = [&] (OrvaEvent::Type type, int number) { graph.network->handleEvent ({ type, number, 100 }, ScriptNetwork::allVoices); };
    play (OrvaEvent::Type::NoteOn, 60);

    for (int i = 0; i < 100; ++i)
        for (const auto type : { OrvaEvent::Type::NoteOn, OrvaEvent::Type::NoteOff })
            play (type, 61 + i % 12);

    play (OrvaEvent::Type::NoteOn, 40);
    play (OrvaEvent::Type::NoteOff, 60);
    setBypassed (graph, false);
    CHECK (render (graph) == 40.0f);
}

TEST_CASE ("Patches: one that comes back has forgotten what it heard, but neither its note nor the wheel")
{
    installLibrary();

    for (const auto voice : { ScriptNetwork::allVoices, 3 })
    {
        TestGraph graph ({ "core.soul" }, voice != ScriptNetwork::allVoices);
        loadPatch (graph, "gain 2 2 Memory");
        graph.set ("soul", "Memory", 1.0);
        graph.network->handleEvent ({ OrvaEvent::Type::Controller, 1, 30 }, voice);
        graph.network->handleEvent ({ OrvaEvent::Type::Controller, 123, 0 }, voice);    // all notes off: those before
        graph.network->handleEvent ({ OrvaEvent::Type::NoteOn, 60, 100 }, voice);
        CHECK (render (graph, voice) == 91.0f);
        CHECK (render (graph, voice) == 91.5f);
        setBypassed (graph, true);
        render (graph, voice);
        setBypassed (graph, false);
        CHECK (render (graph, voice) == 91.0f);
    }
}

TEST_CASE ("Patches: a voice that starts knows where the wheel is, be it the first time or after a reset")
{
    installLibrary();
    TestGraph graph ({ "core.soul" }, true);
    loadPatch (graph, "gain 2 2 Memory");
    graph.network->handleEvent ({ OrvaEvent::Type::Controller, 1, 30 }, ScriptNetwork::allVoices);

    for (int i = 0; i < 2; ++i)
    {
        graph.network->startVoice (3, { OrvaEvent::Type::NoteOn, 60, 100 });
        CHECK (render (graph, 3) == 90.5f);
        graph.network->reset();
    }
}

TEST_CASE ("Patches: one that can't be played doesn't silence the others when the host starts again")
{
    installLibrary();
    TestGraph graph ({ "core.soul" });
    REQUIRE (getPatch (graph).getState() == SoulPatch::State::error);
    graph.instance.play ({}, 2);
    graph.network->prepareToPlay (48000.0, 128);
    CHECK (graph.instance.getKillStateHandler().getNumTickets() == 0);

    // A patch that can be played is made anew for the other rate, and the instrument waits for it in silence.
    loadPatch (graph, "gain 2 2");
    graph.network->prepareToPlay (96000.0, 128);
    CHECK (graph.instance.getKillStateHandler().getNumTickets() > 0);
}

TEST_CASE ("Patches: a library that is damaged is none")
{
    juce::MemoryBlock library;
    REQUIRE (juce::File (ORVA_TEST_PATCH_LIBRARY).loadFileAsData (library));
    const auto file = LibraryHolder::getNamedFile().withFileExtension ("so");
    REQUIRE (file.getParentDirectory().createDirectory().wasOk());

    for (const auto size : { size_t (10), size_t (1000), library.getSize() / 3 })
    {
        REQUIRE (file.replaceWithData (library.getData(), size));
        TestGraph graph ({ "core.soul" });
        CHECK (getPatch (graph).getErrorMessage().startsWith ("Can't find Soul DLL at /"));
    }

    file.deleteFile();
}

TEST_CASE ("Patches: notes end, however many events come before their end")
{
    installLibrary();
    TestGraph graph ({ "core.soul" });
    loadPatch (graph, "gain 0 2");

    for (const auto end : { OrvaEvent::Type::NoteOff, OrvaEvent::Type::AllNotesOff })
    {
        graph.network->handleEvent ({ OrvaEvent::Type::NoteOn, 60, 100, 16 }, ScriptNetwork::allVoices);
        CHECK (render (graph) == 60.0f);

        for (int i = 0; i < 200; ++i)
            graph.network->handleEvent ({ OrvaEvent::Type::Controller, 1, i & 127, 16 }, ScriptNetwork::allVoices);

        graph.network->handleEvent ({ end, 60, 0, 16 }, ScriptNetwork::allVoices);
        render (graph);
        CHECK (render (graph) == 0.0f);
    }
}

TEST_CASE ("Patches: compiled items are kept as files, the latest ones")
{
    const auto folder = orva::test::testHome().getChildFile ("cache");
    folder.createDirectory();
    const soul::patch::RefCountingPtr<soul::patch::CompilerCache> cache (new soul::patch::CompilerCacheFolder (folder, 2));
    std::array<char, 4> read {};

    cache->storeItemInCache ("a/../../b", "1234", 4);
    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles) == 1);
    CHECK (cache->readItemFromCache ("a/../../b", nullptr, 0) == 4);
    CHECK (cache->readItemFromCache ("a/../../b", read.data(), 3) == 4);
    CHECK (read[0] == 0);
    CHECK (cache->readItemFromCache ("a/../../b", read.data(), 4) == 4);
    CHECK (read == std::array { '1', '2', '3', '4' });
    CHECK (cache->readItemFromCache ("c", read.data(), 4) == 0);

    for (const auto& file : folder.findChildFiles (juce::File::findFiles, false))
        file.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (1.0));

    cache->storeItemInCache ("c", "1", 1);
    cache->storeItemInCache ("d", "1", 1);
    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles) == 2);
    CHECK (cache->readItemFromCache ("a/../../b", nullptr, 0) == 0);
}

TEST_CASE ("Patches: compiled items whose keys are much alike have a file each")
{
    const auto folder = orva::test::testHome().getChildFile ("alike");
    folder.createDirectory();
    const soul::patch::RefCountingPtr<soul::patch::CompilerCache> cache (new soul::patch::CompilerCacheFolder (folder, 8));
    const auto longKey = std::string (200, 'x');
    const std::array keys { std::string ("ab"), std::string ("a/b"), std::string ("a:b"), longKey + "1", longKey + "2" };

    for (const auto& key : keys)
        cache->storeItemInCache (key.c_str(), &key.back(), 1);

    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles, "soul_patch_cache_*") == static_cast<int> (keys.size()));
    CHECK (folder.getChildFile ("soul_patch_cache_ab").existsAsFile());

    for (const auto& key : keys)
    {
        char read = 0;
        CHECK (cache->readItemFromCache (key.c_str(), &read, 1) == 1);
        CHECK (read == key.back());
    }
}
