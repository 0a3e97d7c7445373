#include <doctest/doctest.h>

#include "core/factory/FactoryType.h"
#include "core/threads/GlobalAsyncModuleHandler.h"
#include "core/tree/ChainHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/Modules.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/RandomTest.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/tiles/FloatingTile.h"

using namespace orva;

namespace
{
    struct Shown
    {
        const char* chain;      // where the module lives
        const char* type;       // also its id
        const char* panel;
        int index;
    };

    constexpr Shown shown[]
    {
        { "FX",             "CurveEq",  "DraggableFilterPanel", -1 },
        { "FX",             "CurveEq",  "FilterDisplay",        -1 },
        { "FX",             "Analyser", "AudioAnalyser",        0 },
        { "FX",             "Analyser", "AudioAnalyser",        2 },
        { "GainModulation", "AHDSR",    "AHDSRGraph",           -1 },
        { "GainModulation", "LFO",      "Plotter",              -1 },
        { "GainModulation", "LFO",      "SliderPackEditor",     -1 },
        { "GainModulation", "LFO",      "TableEditor",          0 },
        { "GainModulation", "LFO",      "Waveform",             0 },
        { "GainModulation", "Velocity", "TableEditor",          0 }
    };

    /** A synthesiser whose modules come and go, with a panel for each. */
    struct ShownInstrument : public test::PlayedInstrument
    {
        ShownInstrument()
        {
            registerModules();
            window.setSize (500, 200);

            for (size_t i = 0; i < std::size (shown); ++i)
            {
                tiles.push_back (std::make_unique<FloatingTile> (&instance, nullptr));
                board.addAndMakeVisible (*tiles.back());
                tiles.back()->setBounds ((int) i % 5 * 100, (int) i / 5 * 100, 100, 100);
                add (shown[i]);
                connect (i);
            }
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        Processor* find (const char* id)    { return Processor::findProcessorWithId (&instance.root, id); }

        void add (const Shown& s)
        {
            auto* chain = dynamic_cast<Chain*> (Processor::findProcessorWithId (find ("Sine"), s.chain));

            if (chain == nullptr || find (s.type) != nullptr)
                return;

            auto module = chain->getFactoryType()->createProcessorByType (s.type, s.type);
            REQUIRE (module != nullptr);

            auto* added = module.release();
            instance.getGlobalAsyncModuleHandler().addAsync (added, [chain, added] (Processor*)
            {
                chain->getHandler()->add (std::unique_ptr<Processor> (added), nullptr);
                return SafeFunctionCall::Status::OK;
            });
        }

        void remove (Processor* module)
        {
            if (module != nullptr)
                instance.getGlobalAsyncModuleHandler().removeAsync (module, [] (Processor* p)
                {
                    auto removed = dynamic_cast<Chain*> (p->getParentProcessor())->getHandler()->remove (p);
                    return removed.release() != nullptr ? SafeFunctionCall::Status::OK : SafeFunctionCall::Status::cancelled;
                });
        }

        void connect (size_t i)
        {
            auto* layout = new juce::DynamicObject();
            const juce::var holder (layout);
            layout->setProperty ("Type", shown[i].panel);
            layout->setProperty ("ProcessorId", shown[i].type);
            layout->setProperty ("Index", shown[i].index);
            tiles[i]->setContent (holder);
        }

        test::WidgetTestInstance instance;
        juce::Component board;
        std::vector<std::unique_ptr<FloatingTile>> tiles;
        test::OffscreenWindow window { board };
    };
}

TEST_CASE ("the modules behind open panels come and go at random while notes are played")
{
    ShownInstrument f;
    f.board.setSize (500, 200);
    const auto choose = [] (juce::Random& random) { return (size_t) random.nextInt ((int) std::size (shown)); };

    test::playAtRandom (f, {
        { "remove a module", [&] (juce::Random& random) { f.remove (f.find (shown[choose (random)].type)); } },
        { "add a module", [&] (juce::Random& random) { f.add (shown[choose (random)]); } },
        { "connect a panel", [&] (juce::Random& random) { f.connect (choose (random)); } },
        { "look", [&] (juce::Random&) { f.window.takePicture(); } },
        { "click", [&] (juce::Random& random) { f.window.click (f.board, { (float) random.nextInt (500), (float) random.nextInt (200) }); }, true } });
}
