#include "AllModulesData.h"
#include "nodes/NodeFactories.h"
#include "nodes/Nodes.h"
#include "scripting/processors/JavascriptMasterEffect.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/scripting/ScriptInstance.h"

using namespace orva;

TEST_CASE ("Every node stands in the graph of the test instrument")
{
    orva::test::ScriptInstance instance;
    scriptnode::registerNodes();

    const auto scripts = orva::test::expandScripts (allmodules::externalFiles);
    const auto script = scripts.getChildWithProperty ("FileName", "Nodes.js")["Content"].toString();
    REQUIRE (script.isNotEmpty());

    JavascriptMasterEffect effect (&instance, "Nodes");
    effect.getSnippet (0)->setText (script);
    effect.compileScript();
    REQUIRE (effect.getLastResult().getErrorMessage().toStdString() == "");

    const auto graph = effect.getActiveNetwork();
    REQUIRE (graph != nullptr);
    const auto text = graph->copyTree().toXmlString();

    for (const auto* factory : scriptnode::getNodeFactories())
        for (const auto& item : factory->getItems())
        {
            const auto path = factory->getId() + "." + item.id;
            CAPTURE (path.toStdString());
            CHECK (text.contains ("FactoryPath=\"" + path + "\""));
        }
}
