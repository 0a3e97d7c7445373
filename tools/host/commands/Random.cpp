/*
 * Puts plug-ins under random load and looks for problems and for leftovers. playRandomly() lets a
 * RandomPlayer mix playing with changes of state, program, transport and parameters.
 * checkInstances() creates and deletes instances while others play, and compares the threads,
 * files and memory of the process before and after. BusyInstance supplies the other instances,
 * each playing on its own thread. The counts are read from /proc and from the allocator of glibc,
 * so this needs Linux.
 */
#include "tests/support/player/RunLength.h"
#include "tools/host/PluginPlayer.h"
#include "tools/host/commands/Commands.h"

#include <iostream>
#include <malloc.h>
#include <thread>

namespace host
{

namespace
{
using orva::test::RandomPlayer;

// The sample rate, block size and thread come from the same options as for a rendering; only the
// length and the seed are read here.
RandomPlayer::Settings getPlayerSettings (const Arguments& arguments)
{
    const auto settings = getRenderSettings (arguments);
    return { .seconds = getNumber (arguments, "--seconds", orva::test::randomTestSeconds()),
             .seed = static_cast<juce::int64> (getNumber (arguments, "--seed", static_cast<double> (orva::test::randomTestSeed()))),
             .sampleRate = settings.sampleRate,
             .largestBlock = settings.largestBlock,
             .changingBlockSizes = settings.changingBlocks,
             .onOneThread = settings.onMainThread };
}

void failWith (const juce::StringArray& problems)
{
    if (! problems.isEmpty())
        juce::ConsoleApplication::fail (problems.joinIntoString ("\n"));
}

/** Memory, threads and files of the process. */
struct Resources
{
    Resources()
    {
        // Only memory in use: how much free memory the allocator keeps, and how much code was read, depends on the load of the machine.
        const auto heap = mallinfo2();
        // Large blocks are mapped on their own and not part of the first number, so both are
        // added.
        megabytes = static_cast<double> (heap.uordblks + heap.hblkhd) / (1024.0 * 1024.0);
    }

    // Linux shows one entry in these folders for each thread or open file of the process.
    static int count (const char* folder)    { return juce::File (folder).getNumberOfChildFiles (juce::File::findFilesAndDirectories); }

    int threads = count ("/proc/self/task"), files = count ("/proc/self/fd");
    double megabytes = 0.0;
};

/** An instance that plays in real time on a thread of its own. */
class BusyInstance
{
public:
    explicit BusyInstance (PluginPointer p) : plugin (std::move (p))
    {
        // The plug-in must be prepared before the thread calls processBlock().
        plugin->prepareToPlay (44100.0, blockSize);
        thread = std::thread ([this] { run(); });
    }

    ~BusyInstance()
    {
        // The thread has to be finished before the resources are released, or it could still be
        // inside processBlock().
        stopping = true;
        thread.join();
        plugin->releaseResources();
    }

private:
    void run()
    {
        juce::AudioBuffer<float> audio (plugin->getTotalNumOutputChannels(), blockSize);
        juce::MidiBuffer midi;

        for (int block = 0; ! stopping; ++block)
        {
            // Each note takes 20 blocks and sounds for 15 of them: 40 starts at block 0 and ends
            // at 15, then 41 starts at 20. After 79 it begins again at 40.
            const auto note = 40 + block / 20 % 40;
            midi.clear();

            if (block % 20 == 0)
                midi.addEvent (juce::MidiMessage::noteOn (1, note, 0.7f), 0);
            else if (block % 20 == 15)
                midi.addEvent (juce::MidiMessage::noteOff (1, note), 0);

            plugin->processBlock (audio, midi);
            juce::Thread::sleep (10);
        }
    }

    // 10 ms at 44100 Hz, which matches the sleep after each block.
    static constexpr int blockSize = 441;

    const PluginPointer plugin;
    std::atomic<bool> stopping { false };
    std::thread thread;
};
}

void playRandomly (Plugin& plugin, const Arguments& arguments)
{
    const auto instance = plugin.create();
    PluginPlayer player (*instance);
    const auto& parameters = instance->getParameters();
    juce::MemoryBlock state;
    // There must be a state to restore in case that action is drawn before the first saving.
    instance->getStateInformation (state);

    // The actions refer to the local variables above, so they can't be used after this function.
    std::vector<RandomPlayer::Action> actions {
        { "save state", [&] (juce::Random&) { state.reset(); instance->getStateInformation (state); } },
        { "restore state", [&] (juce::Random&) { instance->setStateInformation (state.getData(), static_cast<int> (state.getSize())); } },
        { "change the tempo", [&] (juce::Random& random) { player.setTempo (40.0 + random.nextInt (200)); } },
        { "jump in the song", [&] (juce::Random& random) { player.jumpTo (random.nextInt (200) * 0.25); } },
        { "start or stop the song", [&] (juce::Random&) { player.startOrStop(); } },
        { "change program", [&] (juce::Random& random) { instance->setCurrentProgram (random.nextInt (juce::jmax (1, instance->getNumPrograms()))); } },
    };

    for (auto* parameter : parameters)
        if (parameter->isAutomatable())
            actions.push_back ({ "set " + parameter->getName (100), [=] (juce::Random& random) { parameter->setValue (random.nextFloat()); } });

    auto settings = getPlayerSettings (arguments);
    settings.releaseSeconds = 60.0;     // for the longest echoes

    failWith (RandomPlayer (player, actions).play (settings));
    std::cout << "Played without a problem\n";
}

/** A host stays open for days: what instances have used is no longer its own when the last one has closed. */
static void checkMemoryOfClosedInstances (Plugin& plugin)
{
    // Lets that many instances play together for 300 ms, closes them all and returns the memory
    // that the process still occupies, in MB.
    const auto openAndClose = [&plugin] (int number)
    {
        std::vector<std::unique_ptr<BusyInstance>> instances;

        for (int i = 0; i < number; ++i)
            instances.push_back (std::make_unique<BusyInstance> (plugin.create()));

        juce::Thread::sleep (300);
        instances.clear();

        // The second number in statm is the resident memory in pages: 25600 pages of 4096 bytes
        // are 100 MB. Unlike Resources, this includes free memory that the allocator keeps.
        const auto pages = juce::StringArray::fromTokens (juce::File ("/proc/self/statm").loadFileAsString(), false)[1].getDoubleValue();
        return pages * juce::SystemStats::getPageSize() / (1024.0 * 1024.0);
    };

    // The single instance comes first, so what stays loaded after any first use is in both
    // numbers.
    const auto afterOne = openAndClose (1), afterMany = openAndClose (8);
    std::cout << "When the last one has closed, the host has " << juce::roundToInt (afterOne) << " MB after one instance, and " << juce::roundToInt (afterMany) << " MB after eight\n";

    if (afterMany > afterOne + 40.0)
        juce::ConsoleApplication::fail ("Memory of closed instances stays with the host");
}

void checkInstances (Plugin& plugin, const Arguments& arguments)
{
    // Runs before any instance is created here, since it measures what is left when none is open.
    checkMemoryOfClosedInstances (plugin);

    constexpr int numAlive = 4;
    constexpr double leakPerInstance = 0.1;     // MB

    // At least twice as many as live at once, so that there are enough to be replaced.
    const auto wanted = juce::jmax (2 * numAlive, static_cast<int> (getNumber (arguments, "--number", 20)));
    const auto playing = plugin.create();
    std::vector<std::unique_ptr<BusyInstance>> others;
    int created = 0;
    double slowest = 0.0;

    // An action of the random player. It does nothing once the wanted number is reached, and
    // deletes a random instance before it creates a fifth.
    const auto replaceSome = [&] (juce::Random& random)
    {
        if (created == wanted)
            return;

        if (static_cast<int> (others.size()) == numAlive)
            others.erase (others.begin() + random.nextInt (numAlive));

        // Times the creation alone, without the deletion before it or the preparation after it.
        const auto start = juce::Time::getMillisecondCounterHiRes();
        auto instance = plugin.create();
        slowest = juce::jmax (slowest, juce::Time::getMillisecondCounterHiRes() - start);

        others.push_back (std::make_unique<BusyInstance> (std::move (instance)));
        ++created;
    };

    PluginPlayer player (*playing);
    auto settings = getPlayerSettings (arguments);
    settings.seconds = 1.0;

    // Plays for one second at a time, with a new seed each time, until enough instances were
    // created. It then closes them, so that only the instance called playing is open at both
    // measurements.
    const auto playUntil = [&] (int number)
    {
        while (created < number)
        {
            failWith (RandomPlayer (player, { { "replace an instance", replaceSome } }).play (settings));
            ++settings.seed;
        }

        others.clear();
        return Resources();
    };

    const auto before = playUntil (numAlive);   // the first ones leave what all instances share
    const auto after = playUntil (wanted);
    const auto growth = after.megabytes - before.megabytes;

    std::cout << "Created and deleted " << created << " instances while they and another one played; the slowest took "
              << juce::roundToInt (slowest) << " ms. Left are " << after.threads - before.threads << " threads, "
              << after.files - before.files << " files and " << juce::String (growth, 1) << " MB\n";

    // Not one more thread or file is allowed. Memory may grow by 10 MB, or by 0.1 MB for each
    // wanted instance if that is more: 20 MB for 200.
    if (after.threads > before.threads || after.files > before.files || growth > juce::jmax (10.0, leakPerInstance * wanted))
        juce::ConsoleApplication::fail ("Instances leave something behind");
}

} // namespace host
