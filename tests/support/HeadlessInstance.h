#pragma once

#include <thread>
#include "core/controller/MainController.h"
#include "core/settings/GlobalSettingManager.h"
#include "core/synth/ModulatorSynthChain.h"

namespace orva::test
{

namespace detail
{
    struct OwnSettings
    {
        GlobalSettingManager settings;
    };
}

/** A whole instrument instance without plug-in, editor and host. Make it on the test's main thread.

        HeadlessInstance instance;
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));
        instance.prepareForPlayback (48000.0, 512);
        instance.renderBlock (audio, midi);

    Until the first block all deferred work runs at once. Afterwards it waits for silence, which takes further blocks:
    have a BackgroundAudio ask for them. */
class HeadlessInstance : private detail::OwnSettings,
                         public MainController
{
public:
    explicit HeadlessInstance (ControllerParts p = {}) : MainController (OwnSettings::settings, std::move (p)) {}

    ~HeadlessInstance() override
    {
        beginDestruction();
        setRootChain (nullptr);
        root.reset();
    }

    /** Any RootChain. Most tests give a ModulatorSynthChain. */
    template <typename Root>
    Root& setRoot (std::unique_ptr<Root> newRoot)
    {
        auto& result = *newRoot;
        setRootChain (&result);
        root = std::move (newRoot);
        return result;
    }

private:
    std::unique_ptr<RootChain> root;
};

/** Asks a prepared instance for blocks on a thread of its own, much faster than real time, until it is destroyed. */
class BackgroundAudio
{
public:
    explicit BackgroundAudio (MainController& instance, int blockSize = 512)
        : thread ([this, &instance, blockSize] { run (instance, blockSize); })
    {
        while (numBlocks == 0)
            juce::Thread::sleep (1);
    }

    ~BackgroundAudio()
    {
        stopping = true;
        thread.join();
    }

    int getNumBlocks() const noexcept    { return numBlocks; }

private:
    void run (MainController& instance, int blockSize)
    {
        juce::AudioBuffer<float> audio (2, blockSize);
        juce::MidiBuffer midi;

        for (; ! stopping; ++numBlocks)
        {
            midi.clear();
            instance.renderBlock (audio, midi);
            std::this_thread::sleep_for (std::chrono::microseconds (200));
        }
    }

    std::atomic<bool> stopping { false };
    std::atomic<int> numBlocks { 0 };
    std::thread thread;
};

} // namespace orva::test
