#include "core/controller/GlobalScriptCompileBroadcaster.h"

namespace orva
{

std::optional<juce::String> GlobalScriptCompileBroadcaster::getExternalScriptFromCollection (const juce::String& fileName) const
{
    const auto script = externalScripts.getChildWithProperty ("FileName", fileName.replace ("{DEVICE}", "Desktop"));
    return script.isValid() ? std::optional (script["Content"].toString()) : std::nullopt;
}

bool GlobalScriptCompileBroadcaster::isNamedInExternalScripts (juce::StringRef name) const
{
    return std::any_of (externalScripts.begin(), externalScripts.end(), [&] (const auto& script) { return script["Content"].toString().contains (name); });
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
