#include "ui/panels/misc/PerformanceLabelPanel.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/BlockRenderer.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/ExpansionHandler.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/threads/LockHelpers.h"
#include "sampler/streaming/ModulatorSamplerSoundPool.h"

namespace orva
{

PerformanceLabelPanel::PerformanceLabelPanel (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());

    label.setFont (EmbeddedFonts::getBoldFont (14.0f));
    label.setColour (juce::Label::textColourId, juce::Colours::white);
    addAndMakeVisible (label);
    timerCallback();
    startTimer (200);
}

void PerformanceLabelPanel::settingsLoaded (const juce::var&)
{
    label.setFont (getFont());
    label.setColour (juce::Label::textColourId, findPanelColour (PanelColourId::textColour));
}

/** The bytes that all preloaded samples hold. */
static juce::int64 getSampleMemory (MainController& controller)
{
    const auto getMemory = [] (FileHandlerBase& files) -> juce::int64
    {
        const auto* pool = dynamic_cast<ModulatorSamplerSoundPool*> (files.getPoolCollection().getPool (FileHandlerBase::Samples));
        return pool != nullptr ? pool->getPreloadMemoryUsage() : 0;
    };

    auto sum = getMemory (controller.getSampleManager().getFileHandler());

    for (auto* expansion : controller.getExpansionHandler().getListOfAvailableExpansions())
        sum += getMemory (*expansion);

    return sum;
}

static int countVoices (MainController& controller)
{
    const LockHelpers::SafeLock lock (&controller, LockHelpers::Type::IteratorLock);       // modules may come and go meanwhile
    const auto* root = controller.getMainSynthChain();
    return root != nullptr ? root->countActiveVoices() : 0;
}

void PerformanceLabelPanel::timerCallback()
{
    auto* controller = getMainController();

    if (controller == nullptr)
        return;

    const auto megabytes = (double) getSampleMemory (*controller) / 1024.0 / 1024.0;

    label.setText ("CPU: " + juce::String ((int) controller->getBlockRenderer().getCpuUsage())
                     + "%, RAM: " + juce::String (megabytes, 1)
                     + "MB , Voices: " + juce::String (countVoices (*controller)), juce::dontSendNotification);
}

} // namespace orva
