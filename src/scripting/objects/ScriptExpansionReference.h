#pragma once

#include "base/threads/WeakReference.h"
#include "core/pools/Expansion.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** An expansion, for scripts. It may be gone, or none at all. */
class ScriptExpansionReference : public ConstScriptingObject
{
public:
    ScriptExpansionReference (ProcessorWithScriptingContent*, Expansion*);

    juce::Identifier getObjectName() const override     { return "Expansion"; }
    bool objectExists() const override                  { return expansion != nullptr; }

    // The references of its resources. Those of images and audio files load all files first.
    juce::var getSampleMapList() const;
    juce::var getImageList() const;
    juce::var getAudioFileList() const;
    juce::var getMidiFileList() const;

    juce::var getProperties() const;
    juce::var getRootFolder() const;

    /** -1 without an expansion. */
    int getExpansionType() const                        { return expansion != nullptr ? expansion->getExpansionType() : -1; }

    /** "{EXP::Name}" and the path. */
    juce::String getWildcardReference (const juce::String& relativePath) const;

    /** JSON files below its folder of scripts. */
    juce::var loadDataFile (const juce::String& relativePath) const;
    bool writeDataFile (const juce::String& relativePath, const juce::var& data) const;

private:
    bool reportIfDeleted() const;
    juce::File getDataFile (const juce::String& relativePath) const;

    template <typename DataType>
    juce::var listReferences (bool loadAllFiles) const;

    const WeakReference<Expansion> expansion;
};

} // namespace orva::ScriptingObjects
