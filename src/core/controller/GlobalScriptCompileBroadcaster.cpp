#include "core/controller/GlobalScriptCompileBroadcaster.h"

namespace orva
{

juce::String GlobalScriptCompileBroadcaster::getExternalScriptFromCollection (const juce::String& fileName) const
{
    return externalScripts.getChildWithProperty ("FileName", fileName.replace ("{DEVICE}", "Desktop"))["Content"].toString();
}

ExternalScriptFile::Ptr GlobalScriptCompileBroadcaster::getExternalScriptFile (const juce::File& file)
{
    const juce::ScopedLock lock (includedFiles.getLock());

    for (auto* included : includedFiles)
        if (included->file.getFullPathName().equalsIgnoreCase (file.getFullPathName()))
            return included;

    return includedFiles.add (new ExternalScriptFile (file));
}

void GlobalScriptCompileBroadcaster::sendScriptCompileMessage (JavascriptProcessor* processor)
{
    if (enableGlobalRecompile)
        listeners.call ([processor] (GlobalScriptCompileListener& l) { l.scriptWasCompiled (processor); });
}

} // namespace orva
