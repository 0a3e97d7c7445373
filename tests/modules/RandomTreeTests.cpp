#include <doctest/doctest.h>
#include "core/controller/MainController.h"
#include "core/factory/FactoryType.h"
#include "core/tree/ChainHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/Modules.h"
#include "modules/synths/WaveSynth.h"
#include "tests/core/TestModules.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/RandomTest.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** Two sine synthesisers whose modules come and go. */
    struct ChangingInstrument : PlayedInstrument
    {
        ChangingInstrument() : root (instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64)))
        {
            for (int i = 0; i < 2; ++i)
                addModule (root, "SineSynth", nullptr);
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        void addModule (Chain& chain, const juce::Identifier& type, Processor* sibling)
        {
            auto module = chain.getFactoryType()->createProcessorByType (type, "Module " + juce::String (++numModules));

            if (module == nullptr)
                return;

            // A short low note of a wave with jumps would look like a click.
            if (type == juce::Identifier ("WaveSynth"))
                for (const auto wave : { WaveSynth::WaveForm1, WaveSynth::WaveForm2 })
                    module->setInternalAttribute (wave, 1.0f);      // a sine

            chain.getHandler()->add (std::move (module), sibling);
        }

        /** Runs the change once the voices have faded, as all changes of a live tree do. */
        void change (juce::Random& random, std::function<void (Chain&, juce::Random&)> function)
        {
            instance.getKillStateHandler().deferToThread (&root, [this, function, seed = random.nextInt64()] (Processor*)
            {
                juce::Random r (seed);
                function (*chooseChain (r), r);
                return SafeFunctionCall::Status::OK;
            }, KillStateHandler::TargetThread::SampleLoadingThread);
        }

        /** Any but the chains that the instrument can't sound without. */
        Chain* chooseChain (juce::Random& random)
        {
            std::vector<Chain*> chains;
            Processor::Iterator<Chain> iterator (&root);

            while (auto* chain = iterator.getNextProcessor())
                if (auto* p = dynamic_cast<Processor*> (chain); p->getId() != "GainModulation" && p->getType() != juce::Identifier ("MidiProcessorChain"))
                    chains.push_back (chain);

            return chains[static_cast<size_t> (random.nextInt (static_cast<int> (chains.size())))];
        }

        static Processor* chooseChild (Chain& chain, juce::Random& random)
        {
            const auto num = chain.getHandler()->getNumProcessors();
            return num > 0 ? chain.getHandler()->getProcessor (random.nextInt (num)) : nullptr;
        }

        HeadlessInstance instance;
        ModulatorSynthChain& root;
        int numModules = 0;
    };
}

TEST_CASE ("Modules come and go at random while notes are played")
{
    registerModules();

    ChangingInstrument instrument;

    playAtRandom (instrument, {
        { "add a module", [&] (juce::Random& random)
          {
              instrument.change (random, [&] (Chain& chain, juce::Random& r)
              {
                  const auto types = chain.getFactoryType()->getAllowedTypes();

                  if (chain.getHandler()->getNumProcessors() < 6)
                      instrument.addModule (chain, types[r.nextInt (types.size())].typeId, ChangingInstrument::chooseChild (chain, r));
              });
          } },
        { "remove a module", [&] (juce::Random& random)
          {
              instrument.change (random, [&] (Chain& chain, juce::Random& r)
              {
                  if (auto* child = ChangingInstrument::chooseChild (chain, r))
                      instrument.instance.getGlobalAsyncModuleHandler().removeAsync (chain.getHandler()->remove (child).release(), {});
              });
          } },
        { "move a module", [&] (juce::Random& random)
          {
              instrument.change (random, [] (Chain& chain, juce::Random& r)
              {
                  if (auto* child = ChangingInstrument::chooseChild (chain, r))
                      chain.getHandler()->moveProcessor (child, r.nextInt (5) - 2);
              });
          } },
        { "clear a chain", [&] (juce::Random& random)
          {
              instrument.change (random, [] (Chain& chain, juce::Random&)
              {
                  if (dynamic_cast<ModulatorSynthChain*> (&chain) == nullptr)
                      chain.getHandler()->clear();
              });
          } },
        { "bypass a module", [&] (juce::Random& random)
          {
              // Lists change on another thread, so they are only read through an iterator.
              std::vector<Processor*> modules;

              for (Processor::Iterator<Processor> iterator (&instrument.root); auto* module = iterator.getNextProcessor();)
                  if (auto* parent = module->getParentProcessor(); dynamic_cast<Chain*> (parent) != nullptr && dynamic_cast<ModulatorSynthChain*> (parent) == nullptr
                                                                   && parent->getId() != "GainModulation" && parent->getType() != juce::Identifier ("MidiProcessorChain"))
                      modules.push_back (module);

              if (! modules.empty())
                  modules[static_cast<size_t> (random.nextInt (static_cast<int> (modules.size())))]->setBypassed (random.nextBool(), juce::dontSendNotification);
          }, true } });
}
