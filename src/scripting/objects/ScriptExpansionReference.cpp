#include "scripting/objects/ScriptExpansionReference.h"

#include "base/checked/CheckedInput.h"
#include "base/trees/ValueTreeConversion.h"
#include "core/pools/PoolCollection.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/objects/ScriptFile.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptExpansionReference::ScriptExpansionReference (ProcessorWithScriptingContent* p, Expansion* e)
    : ConstScriptingObject (p, p->asProcessor(), 0), expansion (e)
{
    addFunction ("getSampleMapList", api<&ScriptExpansionReference::getSampleMapList>);
    addFunction ("getImageList", api<&ScriptExpansionReference::getImageList>);
    addFunction ("getAudioFileList", api<&ScriptExpansionReference::getAudioFileList>);
    addFunction ("getMidiFileList", api<&ScriptExpansionReference::getMidiFileList>);
    addFunction ("getProperties", api<&ScriptExpansionReference::getProperties>);
    addFunction ("loadDataFile", api<&ScriptExpansionReference::loadDataFile>);
    addFunction ("writeDataFile", api<&ScriptExpansionReference::writeDataFile>, Runs::offAudioThread);
    addFunction ("getRootFolder", api<&ScriptExpansionReference::getRootFolder>);
    addFunction ("getExpansionType", api<&ScriptExpansionReference::getExpansionType>);
    addFunction ("getWildcardReference", api<&ScriptExpansionReference::getWildcardReference>);
}

bool ScriptExpansionReference::reportIfDeleted() const
{
    if (expansion != nullptr)
        return false;

    reportObjectError ([] { return "Expansion was deleted"; });
    return true;
}

//==============================================================================
template <typename DataType>
juce::var ScriptExpansionReference::listReferences (bool loadAllFiles) const
{
    if (reportIfDeleted())
        return {};

    auto& pool = expansion->getPoolCollection().getPool<DataType>();
    juce::Array<juce::var> list;

    if (loadAllFiles)
        pool.reloadFolderContents();

    for (const auto& reference : pool.getListOfAllReferences (true))
        list.add (reference.getReferenceText());

    return list;
}

juce::var ScriptExpansionReference::getImageList() const        { return listReferences<juce::Image> (true); }
juce::var ScriptExpansionReference::getAudioFileList() const    { return listReferences<juce::AudioBuffer<float>> (true); }
juce::var ScriptExpansionReference::getMidiFileList() const     { return listReferences<MidiFileReference> (false); }

juce::var ScriptExpansionReference::getSampleMapList() const
{
    auto list = listReferences<juce::ValueTree> (false);

    if (auto* names = list.getArray())
        for (auto& name : *names)
            name = name.toString().upToLastOccurrenceOf (".xml", false, true);

    return list;
}

//==============================================================================
juce::var ScriptExpansionReference::getProperties() const
{
    if (expansion == nullptr)
        return {};

    juce::var properties (new juce::DynamicObject());
    convertValueTreeToDynamicObject (properties, expansion->getData());
    return properties;
}

juce::var ScriptExpansionReference::getRootFolder() const
{
    return reportIfDeleted() ? juce::var() : juce::var (new ScriptFile (getScriptProcessor(), expansion->getRootFolder()));
}

juce::String ScriptExpansionReference::getWildcardReference (const juce::String& relativePath) const
{
    return expansion != nullptr ? expansion->getWildcard() + relativePath : juce::String();
}

/** None for a path that leads out of the folder. */
juce::File ScriptExpansionReference::getDataFile (const juce::String& relativePath) const
{
    if (expansion == nullptr)
        return {};

    const auto folder = expansion->getSubDirectory (FileHandlerBase::AdditionalSourceCode);
    const auto file = folder.getChildFile (relativePath);
    return file.isAChildOf (folder) ? file : juce::File();
}

juce::var ScriptExpansionReference::loadDataFile (const juce::String& relativePath) const
{
    return script::fromJson (checked::readText (getDataFile (relativePath)));
}

bool ScriptExpansionReference::writeDataFile (const juce::String& relativePath, const juce::var& data) const
{
    const auto file = getDataFile (relativePath);
    return file != juce::File() && ScriptFile (getScriptProcessor(), file).writeObject (data);
}

} // namespace orva::ScriptingObjects
