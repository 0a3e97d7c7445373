#include <doctest/doctest.h>
#include "core/logging/DebugLogger.h"
#include "core/settings/OrvaSettings.h"
#include "tests/support/HeadlessInstance.h"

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
}

} // namespace orva::test
