#include "studio/code/ScriptModuleHolder.h"

#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"

namespace orva
{

ScriptModuleHolder::ScriptModuleHolder (EditedInstrument& instrument, JavascriptProcessor& m,
                                        std::function<void (const DebugableObjectBase::Location&)> show)
    : ApiComponentBase (&m), module (m), showPlace (std::move (show)),
      actions (instrument, m, [this] (const juce::String& fileName) { showPlace ({ fileName, 0 }); })
{
}

/** Tables of pools write into it. */
void ScriptModuleHolder::noteActiveEditor (JavascriptCodeEditor* editor, int)
{
    dynamic_cast<Processor&> (module).getController()->getCodeHandler().lastActiveEditor = editor;
}

void ScriptModuleHolder::gotoDefinition (const juce::String& token, const juce::String& namespaceName)
{
    const juce::StringArray names { namespaceName + "." + token, token };
    std::optional<DebugableObjectBase::Location> found;

    readProvider ([&] (ApiProviderBase& provider)
    {
        for (const auto& name : names)
        {
            for (int i = 0; i < provider.getNumDebugObjects() && ! found.has_value(); ++i)
            {
                const auto* row = provider.getDebugInformation (i);

                if (row == nullptr || row->getTextForName() != name)
                    continue;

                // Variables and API classes have no place that is known
                if (const auto location = row->getLocation(); location.fileName.isNotEmpty() || location.charPosition > 0)
                    found = location;
            }
        }
    });

    if (found.has_value())
        showPlace (*found);
}

} // namespace orva
