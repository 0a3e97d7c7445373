#include "core/factory/ModuleRegistry.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/Modules.h"
#include "sampler/Sampler.h"
#include "scripting/Scripting.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Reference.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

juce::String toText (const juce::ValueTree& tree)
{
    auto format = juce::XmlElement::TextFormat().withoutHeader();
    format.newLineChars = "\n";
    return tree.toXmlString (format) + "\n";
}

struct ModuleRecorder
{
    ModuleRecorder()
    {
        registerModules();
        registerSampler();
        registerScripting();
        addSamplerParts (parts);
    }

    /** All that instruments and projects keep of a module: its attributes' names and reset values, and its trees when it is
        new, has been changed, and was restored from a tree that holds nothing. */
    juce::String record (const juce::String& type)
    {
        test::HeadlessInstance instance (parts);
        instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));

        const auto create = [&] { return ModuleRegistry::create (type, { &instance, type, 8, Modulation::PitchMode }); };
        auto module = create();
        juce::ValueTree attributes ("Attributes");

        for (int i = 0; i < module->getNumParameters(); ++i)
            attributes.appendChild ({ "Attribute", { { "id", module->getIdentifierForParameterIndex (i).toString() },
                                                     { "reset", module->getDefaultValue (i) } } }, nullptr);

        auto text = toText (attributes) + toText (module->exportAsValueTree());
        juce::Random random (1);

        for (const auto size : { 1.0f, 100.0f, -100.0f })
        {
            for (int i = 0; i < module->getNumParameters(); ++i)
                module->setInternalAttribute (i, size * random.nextFloat());

            text << toText (module->exportAsValueTree());
        }

        auto restored = create();
        restored->restoreFromValueTree (juce::ValueTree ("Processor"));
        return text + toText (restored->exportAsValueTree());
    }

    ControllerParts parts;
};

} // namespace

TEST_CASE ("modules: their trees are as in the projects that players keep")
{
    ModuleRecorder recorder;
    const auto isAccepting = juce::SystemStats::getEnvironmentVariable ("ORVA_ACCEPT", {}) == "1";

    for (const auto& type : ModuleRegistry::getTypes())
    {
        const auto path = "scripting/data/modules/" + type + ".txt";

        // A new module is recorded once it is finished.
        if (! isAccepting && ! test::testFile (path).existsAsFile())
            continue;

        const auto text = recorder.record (type);
        test::checkAgainstReference (path, [&] (const juce::File& file) { file.create(); file.replaceWithText (text, false, false, "\n"); },
                                     [&] (const juce::File& file) -> juce::String { return file.loadFileAsString() == text ? "" : "other names, values or properties"; });
    }
}
