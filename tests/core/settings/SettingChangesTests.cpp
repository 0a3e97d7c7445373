#include <doctest/doctest.h>
#include "core/controller/CodeHandler.h"
#include "core/logging/DebugLogger.h"
#include "core/settings/AudioProcessorDriver.h"
#include "core/settings/AutoSaver.h"
#include "core/settings/OrvaSettings.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/ScriptedPrompt.h"
#include "tests/support/TestHome.h"

namespace orva::test
{

TEST_CASE ("a running instance follows its settings")
{
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
    auto& settings = instance.getGlobalSettingManager().getSettings();

    settings.applySettingChange (SettingIds::MidiChannels, "Channel 16");
    CHECK (root.getChannelFilter().exportData() == 1 << 16);
    settings.applySettingChange (SettingIds::MidiChannels, "channel 1");
    CHECK (root.getChannelFilter().exportData() == 0);
    settings.applySettingChange (SettingIds::MidiChannels, "All channels");
    CHECK (root.getChannelFilter().areAllChannelsEnabled());

    settings.applySettingChange (SettingIds::EnableDebugMode, true);
    CHECK (instance.getDebugLogger().isLogging());
    settings.applySettingChange (SettingIds::EnableDebugMode, false);
    CHECK_FALSE (instance.getDebugLogger().isLogging());

    // Devices belong to the host.
    settings.applySettingChange (SettingIds::Driver, "Any");
}

/** Stores the value as a settings window does, then applies it. */
static void change (OrvaSettings::Data& settings, const juce::Identifier& category, const juce::Identifier& id, const juce::var& value)
{
    settings.data.getOrCreateChildWithName (category, nullptr).getOrCreateChildWithName (id, nullptr).setProperty ("value", value, nullptr);
    settings.applySettingChange (id, value);
}

TEST_CASE ("backups follow their interval")
{
    HeadlessInstance instance;
    auto& settings = instance.getGlobalSettingManager().getSettings();
    constexpr std::pair<int, int> cases[] { { 1, 1 }, { 30, 30 }, { 0, 5 }, { 31, 5 }, { -5, 5 } };

    for (const auto& [minutes, expected] : cases)
    {
        change (settings, SettingIds::OtherSettings, SettingIds::AutosaveInterval, minutes);
        CHECK (instance.getAutoSaver().getTimerInterval() == 60000 * expected);
    }

    change (settings, SettingIds::OtherSettings, SettingIds::EnableAutosave, "No");
    CHECK_FALSE (instance.getAutoSaver().isTimerRunning());
}

TEST_CASE ("the user's own nodes are included in the framework's sources")
{
    const auto framework = testHome().getChildFile ("framework"), nodes = testHome().getChildFile ("nodes");
    const auto includeFile = framework.getChildFile ("ov_modules/nodes/CustomNodeInclude.cpp");
    REQUIRE (includeFile.getParentDirectory().createDirectory());
    REQUIRE (nodes.createDirectory());

    ControllerParts parts;
    parts.writeNodeIncludes = [] (const juce::File& folder) { return "#include " + folder.getFileName().quoted(); };
    HeadlessInstance instance (parts);
    auto& settings = instance.getGlobalSettingManager().getSettings();

    settings.applySettingChange (SettingIds::CustomNodePath, nodes.getFullPathName());
    CHECK_FALSE (includeFile.exists());

    change (settings, SettingIds::CompilerSettings, SettingIds::OrvaPath, framework.getFullPathName());
    settings.applySettingChange (SettingIds::CustomNodePath, nodes.getFullPathName());
    CHECK (includeFile.loadFileAsString() == "#include \"nodes\"");
    CHECK (OrvaSettings::Data::customNodeFolder == nodes);

    settings.applySettingChange (SettingIds::CustomNodePath, "nodes");
    CHECK (includeFile.loadFileAsString().isEmpty());
    CHECK (OrvaSettings::Data::customNodeFolder == juce::File());
}

//==============================================================================
namespace
{

struct FakeDevice : juce::AudioIODevice
{
    FakeDevice (const juce::String& name, juce::StringArray channels) : AudioIODevice (name, "Fake"), outputs (std::move (channels)) {}

    juce::StringArray getOutputChannelNames() override              { return outputs; }
    juce::StringArray getInputChannelNames() override               { return {}; }
    juce::Array<double> getAvailableSampleRates() override          { return { 44100.0, 96000.0 }; }
    juce::Array<int> getAvailableBufferSizes() override             { return { 256, 512 }; }
    int getDefaultBufferSize() override                             { return 512; }
    void close() override                                           { opened = false; }
    bool isOpen() override                                          { return opened; }
    void start (juce::AudioIODeviceCallback* callback) override     { if (callback != nullptr) callback->audioDeviceAboutToStart (this); }
    void stop() override                                            {}
    bool isPlaying() override                                       { return opened; }
    juce::String getLastError() override                            { return {}; }
    int getCurrentBufferSizeSamples() override                      { return size; }
    double getCurrentSampleRate() override                          { return rate; }
    int getCurrentBitDepth() override                               { return 24; }
    juce::BigInteger getActiveOutputChannels() const override       { return active; }
    juce::BigInteger getActiveInputChannels() const override        { return {}; }
    int getOutputLatencyInSamples() override                        { return 0; }
    int getInputLatencyInSamples() override                         { return 0; }

    juce::String open (const juce::BigInteger&, const juce::BigInteger& channels, double newRate, int newSize) override
    {
        if (getName() == "Broken")
            return "It is broken";

        active = channels;
        rate = newRate;
        size = newSize;
        opened = true;
        return {};
    }

    const juce::StringArray outputs;
    juce::BigInteger active;
    double rate = 0.0;
    int size = 0;
    bool opened = false;
};

struct FakeDriver : juce::AudioIODeviceType
{
    FakeDriver() : AudioIODeviceType ("Fake") {}

    void scanForDevices() override                                          {}
    juce::StringArray getDeviceNames (bool isInput) const override          { return isInput ? juce::StringArray() : juce::StringArray { "Good", "Broken" }; }
    int getDefaultDeviceIndex (bool) const override                         { return 0; }
    int getIndexOfDevice (juce::AudioIODevice* d, bool) const override      { return d != nullptr ? getDeviceNames (false).indexOf (d->getName()) : -1; }
    bool hasSeparateInputsAndOutputs() const override                       { return false; }

    juce::AudioIODevice* createDevice (const juce::String& output, const juce::String&) override
    {
        return new FakeDevice (output, { "Output 1", "Output 2", "Output 3", "Output 4" });
    }
};

struct Devices : juce::AudioDeviceManager
{
    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override     { types.add (new FakeDriver()); }
};

struct DriverHolder
{
    Devices devices;
    AudioProcessorDriver driver { &devices };
    ScriptedPrompt* prompt = nullptr;
};

/** Plays through an audio device of its own. */
struct StandaloneInstance : DriverHolder, MainController
{
    StandaloneInstance() : MainController (driver, makeParts())             { devices.initialiseWithDefaultDevices (0, 2); }
    ~StandaloneInstance() override                                          { beginDestruction(); }

    ControllerParts makeParts()
    {
        ControllerParts parts;
        parts.createUserPrompt = [this] (MainController&)
        {
            auto result = std::make_unique<ScriptedPrompt>();
            prompt = result.get();
            return result;
        };
        return parts;
    }

    FakeDevice* getDevice()                                                 { return dynamic_cast<FakeDevice*> (devices.getCurrentAudioDevice()); }
};

} // namespace

TEST_CASE ("an audio device of our own follows the settings, and a broken one gives way to the default")
{
    StandaloneInstance instance;
    auto& settings = instance.driver.getSettings();
    REQUIRE (instance.getDevice() != nullptr);

    settings.applySettingChange (SettingIds::Samplerate, "96000");
    settings.applySettingChange (SettingIds::BufferSize, "256 samples");
    CHECK (instance.getDevice()->rate == 96000.0);
    CHECK (instance.getDevice()->size == 256);

    settings.applySettingChange (SettingIds::Output, "Output 3 + 4");
    CHECK (instance.getDevice()->active.toInteger() == 0b1100);
    settings.applySettingChange (SettingIds::Output, "Output 5 + 6");
    CHECK (instance.getDevice()->active.toInteger() == 0b1100);

    settings.applySettingChange (SettingIds::Device, "");
    CHECK (instance.getDevice() != nullptr);
    settings.applySettingChange (SettingIds::Device, "Broken");
    CHECK (instance.getDevice() == nullptr);
    REQUIRE (instance.prompt->shown.size() == 1);
    CHECK (instance.prompt->shown[0].title == "Error initialising driver");
    CHECK (waitUntil ([&] { return instance.getDevice() != nullptr && instance.getDevice()->getName() == "Good"; }));
}

TEST_CASE ("pairs of outputs are named after what their channels share")
{
    const std::pair<juce::StringArray, juce::StringArray> cases[]
    {
        { { "Output 1", "Output 2", "Output 3", "Output 4" }, { "Output 1 + 2", "Output 3 + 4" } },
        { { "Output 1", "Output 10" }, { "Output 1 + 10" } },
        { { "Left", "Right" }, { "Left + Right" } },
        { { "A", "B", " C " }, { "A + B", "C" } },
        { {}, {} }
    };

    for (const auto& [channels, pairs] : cases)
    {
        FakeDevice device ("Good", channels);
        CHECK (AudioProcessorDriver::getOutputPairNames (&device) == pairs);
    }

    CHECK (AudioProcessorDriver::getOutputPairNames (nullptr).isEmpty());
}

} // namespace orva::test
