#include <doctest/doctest.h>
#include "core/data/LookupTableProcessor.h"
#include "core/factory/ModuleRegistry.h"
#include "core/macros/MacroManager.h"
#include "modules/Modules.h"
#include "tests/core/TestModules.h"
#include "tests/support/AddModule.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** Gives every parameter of a module a value near its default and every curve another point, and fills its chains with all that they offer. */
    void fillAtRandom (Processor& module, juce::Random& random, int depth)
    {
        for (int i = 0; i < module.getNumParameters(); ++i)
        {
            module.setInternalAttribute (i, std::floor (module.getDefaultValue (i) * 100.0f * random.nextFloat()) * 0.01f);

            // Levels are kept as factors: after a few rounds their last digit stays.
            for (int j = 0; j < 3; ++j)
                module.setInternalAttribute (i, module.getAttribute (i));
        }

        if (auto* modulation = dynamic_cast<Modulation*> (&module))
            modulation->setIntensity (0.25f * static_cast<float> (random.nextInt (5)));

        // The others go back to their defaults.
        if (auto* mpe = dynamic_cast<MpeModule*> (&module))
            module.getMainController()->getMacroManager().getMidiControlAutomationHandler().getMPEData().addConnection (mpe);

        if (auto* tables = dynamic_cast<LookupTableProcessor*> (&module))
        {
            for (int i = 0; i < tables->getNumTables(); ++i)
            {
                tables->getTable (i)->addGraphPoint ({ random.nextFloat(), random.nextFloat(), 0.5f });
                tables->getTable (i)->fillLookUpTable();
            }
        }

        auto* chain = dynamic_cast<Chain*> (&module);

        // There are thousands of chains on the third level: some of each kind are enough.
        if (chain != nullptr && (depth < 2 || (depth == 2 && random.nextInt (3) == 0)))
        {
            for (const auto& type : chain->getFactoryType()->getAllowedTypes())
                if (ModuleRegistry::contains (type.typeId))
                    addModule (*chain, type.typeId, type.displayName + juce::String (random.nextInt()));
        }

        for (int i = 0; i < module.getNumChildProcessors(); ++i)
            fillAtRandom (*module.getChildProcessor (i), random, depth + (chain != nullptr));
    }
}

TEST_CASE ("A tree with every module that there is restores as it was saved")
{
    registerModules();
    HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
    juce::Random random (1);
    fillAtRandom (root, random, 0);

    // Levels are kept as factors and saved in decibels: they are rounded in the first round only.
    root.restoreFromValueTree (root.exportAsValueTree());
    const auto saved = root.exportAsValueTree();

    root.restoreFromValueTree (saved);
    const auto again = root.exportAsValueTree();
    CHECK (again.isEquivalentTo (saved));

    // Where they differ, the texts show it better.
    if (! again.isEquivalentTo (saved))
        CHECK (again.toXmlString() == saved.toXmlString());
}
