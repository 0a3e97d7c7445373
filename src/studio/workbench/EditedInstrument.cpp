#include "studio/workbench/EditedInstrument.h"

#include "base/checked/CheckedInput.h"
#include "base/system/FileSearch.h"
#include "core/presets/UserPresetHandler.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/ProcessorIterator.h"
#include "nodes/compiled/JitNodes.h"
#include "nodes/network/DspNetwork.h"
#include "scripting/content/Content.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"
#include "studio/workbench/PresetXml.h"

namespace orva
{

/** The element of a module in a preset.xml, or null. */
static const juce::XmlElement* findElement (const juce::XmlElement* parent, const juce::String& id)
{
    if (parent == nullptr || (parent->hasTagName ("Processor") && parent->getStringAttribute ("ID") == id))
        return parent;

    for (const auto* child : parent->getChildIterator())
        if (const auto* found = findElement (child, id))
            return found;

    return nullptr;
}

/** The element's own part of a module: its script and its graphs. */
static juce::String describe (const juce::XmlElement* module)
{
    if (module == nullptr)
        return {};

    const auto* networks = module->getChildByName ("Networks");
    return module->getStringAttribute ("Script") + (networks != nullptr ? networks->toString() : juce::String());
}

static juce::String joinCallbacks (const JavascriptProcessor& module)
{
    juce::String script;
    module.joinCallbacksToScript (script);
    return script;
}

/** The graphs of a module that this editor can show. */
static std::vector<scriptnode::DspNetwork*> findGraphs (JavascriptProcessor& module)
{
    std::vector<scriptnode::DspNetwork*> graphs;

    for (const auto& network : module.getNetworks())
        if (auto* graph = dynamic_cast<scriptnode::DspNetwork*> (network.get()))
            graphs.push_back (graph);

    return graphs;
}

/** Calls function (program, "module/graph/node") for each node that is written as code. */
template <typename Function>
static void forEachProgram (const std::vector<JavascriptProcessor*>& modules, const Function& function)
{
    for (auto* module : modules)
        for (auto* graph : findGraphs (*module))
            for (const auto& node : graph->getNodes())
                if (auto* program = dynamic_cast<scriptnode::JitNodeBase*> (node.get()))
                    function (*program, module->getTaskProcessor()->getId() + "/" + graph->getNetworkId() + "/" + node->getNodeId());
}

static bool hasEditedGraph (JavascriptProcessor& module)
{
    const auto graphs = findGraphs (module);
    return std::any_of (graphs.begin(), graphs.end(), [] (auto* graph) { return graph->getLink().hasUnsavedEdits; });
}

//==============================================================================
EditedInstrument::EditedInstrument (MainController& c, const juce::File& f) : controller (&c), folder (f), files (f.getChildFile ("scripts")), seenFiles (findOtherFiles())
{
    enterInstance (c);
}

void EditedInstrument::enterInstance (MainController& newController)
{
    controller = &newController;
    playedFiles = seenFiles;
    files.readNewFiles();
    const auto preset = checked::parseXml (playedFiles.preset);

    for (auto* script : findScriptModules())
    {
        const auto id = getId (*script), file = script->getExternalScriptName();
        const auto* element = findElement (preset.get(), id);
        auto& module = modules[id];
        module.callbacks = joinCallbacks (*script);

        if (! files.contains (file) && ! scriptsInPreset[id].isEdited())
        {
            // The text as somebody has written it, rather than as it was put together from the callbacks
            const auto written = element != nullptr ? element->getStringAttribute ("Script") : juce::String();
            const auto isWhole = written.isNotEmpty() && file.isEmpty() && script->findMissingCallback (written).isEmpty();

            if (const auto& text = isWhole ? written : module.callbacks; text != scriptsInPreset[id].savedText)
                scriptsInPreset[id].reset (text);
        }

        // Changes by another program are still to be asked about
        if (! editedGraphs.contains (id) && ! (scriptsInPreset.contains (id) && scriptsInPreset[id].isEdited()))
            module.savedElement = describe (element);

        if (editedGraphs.contains (id))
            for (auto* graph : findGraphs (*script))
                graph->getLink().hasUnsavedEdits = true;

        module.text = findScript (*script).document.getAllContent();
    }

    forEachProgram (findScriptModules(), [this] (auto& program, const auto& path) { program.draft = drafts[path]; });
}

void EditedInstrument::leaveInstance()
{
    editedGraphs.clear();
    drafts.clear();

    for (auto* module : findScriptModules())
        if (hasEditedGraph (*module))
            editedGraphs.insert (getId (*module));

    forEachProgram (findScriptModules(), [this] (auto& program, const auto& path) { drafts[path] = program.draft; });
}

EditedInstrument::OtherFiles EditedInstrument::findOtherFiles() const
{
    juce::StringArray others;

    for (const auto& file : findFiles (folder, true))
    {
        const auto path = "/" + file.getRelativePathFrom (folder);

        if (! path.startsWith ("/scripts/") && ! path.startsWith ("/presets/") && ! path.contains ("/.") && path != "/preset.xml")
            others.add (path + " " + juce::String (file.getSize()) + " " + juce::String (file.getLastModificationTime().toMilliseconds()));
    }

    others.sort (false);
    return { readPreset(), others.joinIntoString ("\n") };
}

bool EditedInstrument::hasNewFiles()
{
    seenFiles = findOtherFiles();
    return seenFiles != playedFiles;
}

juce::Result EditedInstrument::readTexts (juce::String& preset, juce::ValueTree& scripts)
{
    stopEndlessScripts();       // they would keep the instance from ending
    readFilesChangedOutside();

    if (const auto unfinished = findUnfinishedScript(); unfinished.isNotEmpty())
        return juce::Result::fail (unfinished);

    std::vector<JavascriptProcessor*> changedModules;
    juce::StringArray problems;
    preset = createPreset (seenFiles.preset, changedModules, problems);
    scripts = files.copyTexts();
    return problems.isEmpty() ? juce::Result::ok() : juce::Result::fail (problems.joinIntoString ("\n"));
}

juce::ValueTree EditedInstrument::copyTurnedKnobs() const
{
    auto preset = controller->getUserPresetHandler().createUserPresetTree();
    preset.removeChild (preset.getChildWithName ("Modules"), nullptr);

    for (auto* module : findScriptModules())
        if (auto values = preset.getChildWithProperty ("Processor", getId (*module)); values.isValid())
        {
            values.removeAllChildren (nullptr);

            for (const auto& value : dynamic_cast<ProcessorWithScriptingContent&> (*module).getScriptingContent()->exportTurnedValues())
                values.appendChild (value.createCopy(), nullptr);
        }

    return preset;
}

juce::String EditedInstrument::readPreset() const
{
    return checked::readText (getPresetFile());
}

juce::String EditedInstrument::getId (JavascriptProcessor& module)
{
    return module.getTaskProcessor()->getId();
}

std::vector<JavascriptProcessor*> EditedInstrument::findScriptModules() const
{
    std::vector<JavascriptProcessor*> found;

    for (TypedProcessorList<JavascriptProcessor> list (getRootProcessor (controller)); auto* module = list.getNextProcessor();)
        found.push_back (module);

    return found;
}

juce::String EditedInstrument::getScriptName (JavascriptProcessor& module) const
{
    const auto name = module.getExternalScriptName();
    return files.contains (name) ? name : getId (module);
}

OpenText& EditedInstrument::findScript (JavascriptProcessor& script)
{
    auto* file = files.find (script.getExternalScriptName());
    auto& text = file != nullptr ? *file : scriptsInPreset[getId (script)];
    auto& module = modules[getId (script)];

    // Others can give a module a script as well, such as a script that restores it
    if (const auto callbacks = joinCallbacks (script); callbacks != module.callbacks)
    {
        module.callbacks = module.text = callbacks;
        text.replace (callbacks);
    }

    return text;
}

std::vector<std::pair<juce::String, juce::CodeDocument*>> EditedInstrument::getIncludedFiles()
{
    std::set<juce::String> scriptsOfModules;

    for (auto* module : findScriptModules())
        scriptsOfModules.insert (module->getExternalScriptName());

    auto included = files.getDocuments();
    std::erase_if (included, [&] (const auto& file) { return scriptsOfModules.contains (file.first); });
    return included;
}

//==============================================================================
void EditedInstrument::readFilesChangedOutside()
{
    files.readNewFiles();

    for (auto* module : findScriptModules())
        findScript (*module);

    files.readFilesChangedOutside();
}

void EditedInstrument::stopEndlessScripts()
{
    constexpr auto longestWait = 0.3;

    if (const LockHelpers::TryLock lock (*controller, LockHelpers::Type::ScriptLock, longestWait); lock.isLocked())
        return;

    for (auto* module : findScriptModules())
        if (module->stopRunningScript())
            modules[getId (*module)].text.clear();      // it is compiled again

    const LockHelpers::TryLock untilItHasEnded (*controller, LockHelpers::Type::ScriptLock, longestWait);
}

void EditedInstrument::compile (JavascriptProcessor& chosen, JavascriptProcessor::ResultCallback whenDone)
{
    stopEndlessScripts();
    readFilesChangedOutside();

    {
        const LockHelpers::SafeLock lock (controller, LockHelpers::Type::ScriptLock);
        controller->setExternalScripts (files.copyTexts());
    }

    for (auto* script : findScriptModules())
    {
        const auto text = findScript (*script).document.getAllContent();
        auto& module = modules[getId (*script)];
        const auto isNew = text != module.text, isChosen = script == &chosen;

        if (const auto missing = script->findMissingCallback (text); missing.isNotEmpty())
        {
            if (isChosen && whenDone != nullptr)
                whenDone ({ juce::Result::fail (getScriptName (*script) + " has no \"function " + missing + "()\""), 0 });

            continue;
        }

        if (isNew)
        {
            script->splitScriptIntoCallbacks (text, false);
            module.callbacks = joinCallbacks (*script);
            module.text = text;
        }

        if (isNew || isChosen)
            script->compileScript (isChosen ? whenDone : nullptr);
    }
}

juce::String EditedInstrument::findUnfinishedScript()
{
    for (auto* module : findScriptModules())
        if (const auto missing = module->findMissingCallback (getScript (*module).getAllContent()); missing.isNotEmpty())
            return getScriptName (*module) + " has no \"function " + missing + "()\"";

    return {};
}

//==============================================================================
bool EditedInstrument::hasChanges()
{
    const auto scripts = findScriptModules();
    return files.hasChanges()
        || std::any_of (scripts.begin(), scripts.end(), [this] (auto* module) { return findScript (*module).isEdited() || hasEditedGraph (*module); });
}

bool EditedInstrument::hasUncompiledNodes() const
{
    auto found = false;
    forEachProgram (findScriptModules(), [&found] (auto& program, const auto&) { found = found || program.draft.isNotEmpty(); });
    return found;
}

juce::StringArray EditedInstrument::findFilesChangedTwice()
{
    juce::StringArray names;
    const auto preset = checked::parseXml (readPreset());

    for (auto* module : findScriptModules())
    {
        const auto id = getId (*module);
        const auto isEdited = findScript (*module).isEdited() && scriptsInPreset.contains (id);

        if ((isEdited || hasEditedGraph (*module)) && describe (findElement (preset.get(), id)) != modules[id].savedElement)
            names.addIfNotAlreadyThere (getPresetFile().getFileName());
    }

    names.addArray (files.findFilesChangedTwice());
    return names;
}

//==============================================================================
juce::Result EditedInstrument::save()
{
    juce::StringArray problems;
    const auto oldPreset = readPreset();
    std::vector<JavascriptProcessor*> savedInPreset;
    const auto preset = createPreset (oldPreset, savedInPreset, problems);
    problems.addArray (files.save());

    if (const auto result = preset != oldPreset ? writeText (getPresetFile(), preset) : juce::Result::ok(); result.failed())
    {
        problems.add (result.getErrorMessage());
    }
    else
    {
        const auto written = checked::parseXml (preset);

        if (playedFiles.preset == oldPreset)
            playedFiles.preset = preset;        // the instance has got it from here

        for (auto* module : savedInPreset)
        {
            const auto id = getId (*module);
            modules[id].savedElement = describe (findElement (written.get(), id));

            if (scriptsInPreset.contains (id))
                scriptsInPreset[id].savedText = scriptsInPreset[id].document.getAllContent();

            for (auto* graph : findGraphs (*module))
                graph->getLink().hasUnsavedEdits = false;
        }
    }

    return problems.isEmpty() ? juce::Result::ok() : juce::Result::fail (problems.joinIntoString ("\n"));
}

/** The text of `preset.xml` with all that was edited here. */
juce::String EditedInstrument::createPreset (const juce::String& present, std::vector<JavascriptProcessor*>& changedModules, juce::StringArray& problems)
{
    PresetXml preset (present);

    for (auto* module : findScriptModules())
    {
        const auto isEdited = findScript (*module).isEdited() && scriptsInPreset.contains (getId (*module));

        if (! isEdited && ! hasEditedGraph (*module))
            continue;

        if (const auto result = saveInPreset (preset, *module); result.failed())
            problems.add (result.getErrorMessage());
        else
            changedModules.push_back (module);
    }

    return preset.toString();
}

/** Brings the lines of a module up to date. */
juce::Result EditedInstrument::saveInPreset (PresetXml& preset, JavascriptProcessor& module)
{
    const auto id = getId (module);

    if (scriptsInPreset.contains (id) && scriptsInPreset[id].isEdited())
        if (const auto result = preset.setScript (id, scriptsInPreset[id].document.getAllContent()); result.failed())
            return result;

    if (! hasEditedGraph (module))
        return juce::Result::ok();

    juce::ValueTree networks ("Networks");

    for (const auto& network : module.getNetworks())
        networks.appendChild (network->copyTree(), nullptr);

    if (const auto result = preset.setNetworks (id, networks); result.failed())
        return result;

    return preset.setData (id, module.getTaskProcessor()->exportAsValueTree());
}

} // namespace orva
