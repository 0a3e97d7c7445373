#pragma once

#include <optional>
#include <juce_gui_extra/juce_gui_extra.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

class JavascriptProcessor;

/** A script file that others include: all of them share its text. */
class ExternalScriptFile : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ExternalScriptFile>;

    explicit ExternalScriptFile (const juce::File& f) : file (f) {}

    const juce::File file;
    juce::CodeDocument content;
};

class GlobalScriptCompileListener
{
public:
    virtual ~GlobalScriptCompileListener() = default;
    virtual void scriptWasCompiled (JavascriptProcessor*) = 0;

private:
    ORVA_WEAK_REFERENCEABLE
};

/** The files that scripts include, and the notice that a script was compiled. */
class GlobalScriptCompileBroadcaster
{
public:
    /** The instrument's embedded scripts: a child for each file with its "FileName" and "Content". */
    void setExternalScripts (const juce::ValueTree& scripts)    { externalScripts = scripts; }

    /** The text of an embedded file, if there is one of that name. "{DEVICE}" stands for "Desktop". */
    std::optional<juce::String> getExternalScriptFromCollection (const juce::String& fileName) const;

    /** Whether one of these files has the name in its text. */
    bool isNamedInExternalScripts (juce::StringRef name) const;

    /** The shared text of a file, made on first use. */
    ExternalScriptFile::Ptr getExternalScriptFile (const juce::File&);
    void releaseExternalScriptFiles()                             { includedFiles.clear(); }

    void addScriptListener (GlobalScriptCompileListener* l)       { listeners.add (l); }
    void removeScriptListener (GlobalScriptCompileListener* l)    { listeners.remove (l); }

    /** Tells every listener, unless global recompilation is off. */
    void sendScriptCompileMessage (JavascriptProcessor*);

    /** Whether scripts are compiled when the instrument is restored, and listeners hear of it. */
    void setEnableGlobalRecompile (bool shouldBeEnabled) noexcept    { enableGlobalRecompile = shouldBeEnabled; }
    bool isGlobalRecompileEnabled() const noexcept                   { return enableGlobalRecompile; }

private:
    bool enableGlobalRecompile = true;
    juce::ValueTree externalScripts;
    juce::ReferenceCountedArray<ExternalScriptFile, juce::CriticalSection> includedFiles;
    WeakListenerList<GlobalScriptCompileListener> listeners;
};

} // namespace orva
