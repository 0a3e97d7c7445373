#include <doctest/doctest.h>

#include <thread>
#include "core/pools/FrontendHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/player/RunLength.h"

namespace orva::test
{

namespace
{
    /** An instance that plays a chord over and over on a thread of its own, as in a host. */
    class PlayingPlugin
    {
    public:
        PlayingPlugin()
        {
            processor->prepareToPlay (48000.0, 256);
            thread = std::thread ([this] { play(); });
        }

        ~PlayingPlugin()
        {
            stopping = true;
            thread.join();
        }

        const std::unique_ptr<FrontendProcessor> processor = createFrontendProcessor();
        std::atomic<bool> hasSounded { false }, hasFailed { false };

    private:
        void play()
        {
            juce::AudioBuffer<float> audio (4, 256);
            juce::MidiBuffer midi;

            for (int block = 0; ! stopping; ++block)
            {
                midi.clear();

                for (const auto note : { 48, 55, 64 })
                {
                    if (block % 64 == 0)     midi.addEvent (juce::MidiMessage::noteOn (1, note, 0.7f), 0);
                    if (block % 64 == 40)    midi.addEvent (juce::MidiMessage::noteOff (1, note), 0);
                }

                processor->processBlock (audio, midi);
                const auto peak = audio.getMagnitude (0, 256);
                hasSounded = hasSounded || peak > 0.001f;
                hasFailed = hasFailed || ! std::isfinite (peak);
                std::this_thread::sleep_for (std::chrono::milliseconds (1));
            }
        }

        std::atomic<bool> stopping { false };
        std::thread thread;
    };
}

TEST_CASE ("editors open and close while four instances play")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    PlayingPlugin plugins[4];
    const auto numRounds = isLongRun() ? 250 : 8;

    for (int round = 0; round < numRounds; ++round)
    {
        std::vector<std::unique_ptr<juce::AudioProcessorEditor>> editors;

        for (auto& plugin : plugins)
            editors.emplace_back (plugin.processor->createEditor());

        for (auto& editor : editors)
        {
            OffscreenWindow window (*editor);
            window.takePicture();
            juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
        }

        // Hosts close them in any order.
        std::rotate (editors.begin(), editors.begin() + round % 4, editors.end());
        editors.clear();
    }

    for (auto& plugin : plugins)
    {
        CHECK (plugin.hasSounded);
        CHECK_FALSE (plugin.hasFailed);
    }
}

} // namespace orva::test
