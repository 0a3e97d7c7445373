#include <doctest/doctest.h>
#include "base/variables/VariableObject.h"
#include "core/controller/CustomKeyboardState.h"
#include "core/controller/SampleManager.h"
#include "core/threads/GlobalAsyncModuleHandler.h"
#include "tests/core/TestRoot.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"

namespace orva::test
{

using Thread = KillStateHandler::TargetThread;
using Status = SafeFunctionCall::Status;

struct Mourner : public Processor::DeleteListener
{
    Mourner (std::string& o, const char* n) : order (o), name (n) {}
    void processorDeleted (Processor*) override    { order += name; }
    void rebuildRequested (bool) override          {}

    std::string& order;
    const char* const name;
};

TEST_CASE ("async modules: the tree changes on the sample-loading thread, and removed modules die on the message thread")
{
    HeadlessInstance instance;
    instance.setRoot (std::make_unique<TestRoot> (&instance));
    instance.prepareForPlayback (48000.0, 512);
    auto& handler = instance.getGlobalAsyncModuleHandler();

    std::string order;
    Mourner first (order, "1"), second (order, "2");
    auto* module = new TestScriptModule (&instance);
    const WeakReference<Processor> reference (module);
    module->addDeleteListener (&first);
    module->addDeleteListener (&second);

    const BackgroundAudio audio (instance);
    std::atomic<int> numChanges { 0 }, numOnSampleThread { 0 };

    const auto change = [&] (Processor*)
    {
        numOnSampleThread += instance.getKillStateHandler().getCurrentThread() == Thread::SampleLoadingThread ? 1 : 0;
        ++numChanges;
        return Status::OK;
    };

    handler.addAsync (module, change);
    CHECK (waitUntil ([&] { return numChanges == 1; }));

    handler.removeAsync (module, change);
    CHECK (waitUntil ([&] { return numChanges == 2; }));
    CHECK (waitUntil ([&] { return reference == nullptr; }));

    CHECK (numOnSampleThread == 2);
    CHECK (order == "21");
}

TEST_CASE ("async modules: one that still waits when the instance goes, goes before the services that it uses")
{
    struct Guest : TestScriptModule
    {
        Guest (MainController* controller, bool& gone) : TestScriptModule (controller), isGone (gone) {}
        ~Guest() override    { isGone = ! getMainController()->getSampleManager().isPreloadHeldBack(); }

        bool& isGone;
    };

    auto isGone = false;

    {
        HeadlessInstance instance;
        auto& root = instance.setRoot (std::make_unique<TestRoot> (&instance));
        instance.prepareForPlayback (48000.0, 512);
        const BackgroundAudio audio (instance);

        instance.getKillStateHandler().deferToThread (&root.module, [&] (Processor*)
        {
            while (! instance.getSampleThreadPool().threadShouldExit())
                juce::Thread::sleep (1);

            return Status::OK;
        }, Thread::SampleLoadingThread);

        const auto module = std::make_shared<std::unique_ptr<Processor>> (std::make_unique<Guest> (&instance, isGone));
        instance.getGlobalAsyncModuleHandler().addAsync (module->get(), [module] (Processor*) { return Status::OK; });
    }

    CHECK (isGone);
}

TEST_CASE ("async modules: one that the sample-loading thread works on is deleted afterwards")
{
    HeadlessInstance instance;
    instance.setRoot (std::make_unique<TestRoot> (&instance));
    instance.prepareForPlayback (48000.0, 512);

    {
        const BackgroundAudio audio (instance);
        REQUIRE (waitUntil ([&] { return instance.getKillStateHandler().isAudioRunning(); }));
    }

    // The host has stopped asking for audio, so nothing holds messages back until the work is done.
    auto* module = new TestScriptModule (&instance);
    const WeakReference<Processor> reference (module);
    std::atomic<bool> isAtWork { false }, mayEnd { false };

    instance.getKillStateHandler().deferToThread (module, [&] (Processor*)
    {
        for (isAtWork = true; ! mayEnd;)
            juce::Thread::sleep (1);

        return Status::OK;
    }, Thread::SampleLoadingThread);

    CHECK (waitUntil ([&] { return isAtWork.load(); }));
    instance.getGlobalAsyncModuleHandler().removeAsync (module, {});
    pumpMessages (100);
    CHECK (reference != nullptr);

    mayEnd = true;
    CHECK (waitUntil ([&] { return reference == nullptr; }));
}

TEST_CASE ("async modules: what waits for its deletion goes with the instance")
{
    std::string order;
    Mourner mourner (order, "x");

    {
        HeadlessInstance instance;
        instance.setRoot (std::make_unique<TestRoot> (&instance));

        auto* module = new TestScriptModule (&instance);
        module->addDeleteListener (&mourner);
        std::thread ([&] { instance.getGlobalAsyncModuleHandler().removeAsync (module, {}); }).join();

        CHECK (module->isPendingDelete());
        CHECK (order.empty());
    }

    CHECK (order == "x");
}

TEST_CASE ("clearing the preset empties the tree and forgets what scripts have left")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));
    instance.prepareForPlayback (48000.0, 512);

    root.getHandler()->add (std::make_unique<ModulatorSynthChain> (&instance, "Child", 64), nullptr);
    root.setInternalAttribute (ModulatorSynth::Gain, 0.25f);
    instance.getGlobalVariables().setProperty ("left", 1);
    instance.getKeyboardState().setColourForKey (60, juce::Colours::red);

    const BackgroundAudio audio (instance);
    instance.clearPreset();

    CHECK (waitUntil ([&] { return instance.getKeyboardState().getColourForKey (60).isTransparent(); }));
    CHECK (root.getHandler()->getNumProcessors() == 0);
    CHECK (root.getAttribute (ModulatorSynth::Gain) == 1.0f);
    CHECK (instance.getGlobalVariables().getValue ("left").isUndefined());
}

} // namespace orva::test
