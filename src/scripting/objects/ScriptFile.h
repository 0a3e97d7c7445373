#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** A file or folder of the user, for scripts. */
class ScriptFile : public ConstScriptingObject
{
public:
    enum Format { FullPath = 0, NoExtension, Extension, Filename };

    ScriptFile (ProcessorWithScriptingContent*, const juce::File&);

    juce::Identifier getObjectName() const override     { return "File"; }
    juce::String getDebugValue() const override         { return file.getFullPathName(); }
    void secondaryMouseAction (const juce::MouseEvent&, juce::Component*) override    { show(); }
    bool objectExists() const override                  { return true; }

    juce::var getParentDirectory() const;
    juce::var getChildFile (const juce::String& relativePath) const;
    juce::String toString (int format) const;
    bool isFile() const                                 { return file.existsAsFile(); }
    bool isDirectory() const                            { return file.isDirectory(); }

    /** With all that a folder contains, but not with what its links lead to. */
    bool deleteFileOrDirectory() const;

    /** False when it can't be written: then the old file stays. */
    bool writeObject (const juce::var& data) const;
    bool writeString (const juce::String& text) const;
    bool writeEncryptedObject (const juce::var& data, const juce::String& key) const;

    /** Nothing for what can't be read, nor for files that are too large to be a text. */
    juce::String loadAsString() const;
    juce::var loadAsObject() const;
    juce::var loadEncryptedObject (const juce::String& key) const;

    /** In the system's file browser. */
    void show() const;

    const juce::File file;
};

/** The file that a value holds, or nullptr. */
inline const ScriptFile* getFileObject (const juce::var& value)     { return dynamic_cast<const ScriptFile*> (value.getObject()); }

} // namespace orva::ScriptingObjects
