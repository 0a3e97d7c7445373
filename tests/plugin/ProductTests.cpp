#include <doctest/doctest.h>

#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "scripting/processors/JavascriptProcessor.h"

namespace orva::test
{

TEST_CASE ("the product's scripts run without an error, and its knobs start where they are meant to")
{
    const auto plugin = createFrontendProcessor();
    int numScripts = 0;

    for (Processor::Iterator<JavascriptProcessor> scripts (plugin->getMainSynthChain()); auto* script = scripts.getNextProcessor(); ++numScripts)
        CHECK (script->getLastResult().getErrorMessage() == "");

    CHECK (numScripts == 2);

    const auto& parameters = plugin->getParameters();
    REQUIRE (parameters.size() >= 8);
    CHECK (parameters[0]->getName (100) == "Tone");
    CHECK (parameters[0]->getValue() == doctest::Approx (0.5f));
}

} // namespace orva::test
