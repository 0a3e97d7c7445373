#include "studio/workbench/ScriptFiles.h"
#include "base/checked/CheckedInput.h"
#include "base/system/FileSearch.h"

namespace orva
{

juce::File ScriptFiles::getFile (const juce::String& name) const    { return getFileIn (folder, name); }

OpenText* ScriptFiles::find (const juce::String& name)
{
    const auto found = files.find (name);
    return found != files.end() ? &found->second : nullptr;
}

std::vector<std::pair<juce::String, juce::CodeDocument*>> ScriptFiles::getDocuments()
{
    std::vector<std::pair<juce::String, juce::CodeDocument*>> documents;

    for (auto& [name, file] : files)
        documents.emplace_back (name, &file.document);

    return documents;
}

juce::ValueTree ScriptFiles::copyTexts() const
{
    juce::ValueTree scripts ("ExternalScripts");

    for (const auto& [name, file] : files)
        if (file.hasToBeWritten() || getFile (name).existsAsFile())
            scripts.appendChild ({ "Script", { { "FileName", name }, { "Content", file.document.getAllContent() } } }, nullptr);

    return scripts;
}

//==============================================================================
void ScriptFiles::readNewFiles()
{
    for (const auto& file : findFiles (folder, true, "*.js"))
        if (const auto name = file.getRelativePathFrom (folder); ! contains (name))
            files[name].reset (checked::readText (file));
}

void ScriptFiles::readFilesChangedOutside()
{
    for (auto& [name, file] : files)
    {
        if (file.hasToBeWritten() || ! getFile (name).existsAsFile())
            continue;

        if (const auto text = checked::readText (getFile (name)); text != file.savedText)
        {
            file.savedText = text;
            file.replace (text);
        }
    }
}

juce::StringArray ScriptFiles::findFilesChangedTwice() const
{
    juce::StringArray names;

    for (const auto& [name, file] : files)
        if (file.hasToBeWritten() && getFile (name).existsAsFile() && checked::readText (getFile (name)) != file.savedText)
            names.add (name);

    return names;
}

void ScriptFiles::takeFromDisk (const juce::StringArray& names)
{
    for (auto& [name, file] : files)
    {
        if (! names.contains (name) || ! getFile (name).existsAsFile())
            continue;

        file.savedText = checked::readText (getFile (name));
        file.document.newTransaction();
        file.replace (file.savedText);
        file.document.newTransaction();
    }
}

juce::StringArray ScriptFiles::findDeletedFiles() const
{
    juce::StringArray names;

    for (const auto& [name, file] : files)
        if (! file.isMissing && ! file.mayBeDeleted && ! getFile (name).exists())
            names.add (name);

    return names;
}

void ScriptFiles::keepDeletedFiles (const juce::StringArray& names, bool shouldWrite)
{
    for (const auto& name : names)
    {
        files[name].isMissing = shouldWrite;
        files[name].mayBeDeleted = ! shouldWrite;
    }
}

//==============================================================================
bool ScriptFiles::hasChanges() const
{
    return std::any_of (files.begin(), files.end(), [] (const auto& entry) { return entry.second.hasToBeWritten(); }) || ! findDeletedFiles().isEmpty();
}

juce::Result ScriptFiles::write (const juce::String& name, const juce::String& text)
{
    if (name.startsWithChar ('/') || ! getFile (name).isAChildOf (folder))
        return juce::Result::fail (name + " can't be written");

    if (const auto result = writeText (getFile (name), text); result.failed())
        return result;

    readNewFiles();
    auto& file = files[name];
    file.savedText = text;
    file.replace (text);
    return juce::Result::ok();
}

juce::StringArray ScriptFiles::save()
{
    juce::StringArray problems;

    for (auto& [name, file] : files)
    {
        if (! file.hasToBeWritten())
            continue;

        const auto text = file.document.getAllContent();

        if (const auto result = writeText (getFile (name), text); result.failed())
        {
            problems.add (result.getErrorMessage());
            continue;
        }

        file.savedText = text;
        file.isMissing = file.mayBeDeleted = false;
    }

    return problems;
}

} // namespace orva
