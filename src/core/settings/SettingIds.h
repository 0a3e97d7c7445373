#pragma once

#include <juce_core/juce_core.h>

namespace orva::SettingIds
{

#define ORVA_DECLARE_ID(name) inline const juce::Identifier name (#name);

// Categories
ORVA_DECLARE_ID (ProjectSettings)
ORVA_DECLARE_ID (UserSettings)
ORVA_DECLARE_ID (CompilerSettings)
ORVA_DECLARE_ID (ScriptingSettings)
ORVA_DECLARE_ID (OtherSettings)
ORVA_DECLARE_ID (DocSettings)
ORVA_DECLARE_ID (AudioSettings)
ORVA_DECLARE_ID (MidiSettings)
ORVA_DECLARE_ID (GeneralSettings)   // only names a file

// Settings that the code asks for
ORVA_DECLARE_ID (EnableCallstack)
ORVA_DECLARE_ID (GlobalScriptPath)
ORVA_DECLARE_ID (CompileTimeout)
ORVA_DECLARE_ID (CodeFontSize)
ORVA_DECLARE_ID (EnableDebugMode)
ORVA_DECLARE_ID (GlobalSamplePath)
ORVA_DECLARE_ID (EnableAutosave)
ORVA_DECLARE_ID (AutosaveInterval)
ORVA_DECLARE_ID (AudioThreadGuardEnabled)
ORVA_DECLARE_ID (DocRepository)
ORVA_DECLARE_ID (OrvaPath)
ORVA_DECLARE_ID (CustomNodePath)
ORVA_DECLARE_ID (Driver)
ORVA_DECLARE_ID (Device)
ORVA_DECLARE_ID (Output)
ORVA_DECLARE_ID (Samplerate)
ORVA_DECLARE_ID (BufferSize)
ORVA_DECLARE_ID (MidiInput)
ORVA_DECLARE_ID (MidiChannels)

#undef ORVA_DECLARE_ID

} // namespace orva::SettingIds
