#include "scripting/content/ComponentRegistry.h"
#include "scripting/content/components/ScriptAudioWaveform.h"
#include "scripting/content/components/ScriptButton.h"
#include "scripting/content/components/ScriptComboBox.h"
#include "scripting/content/components/ScriptFloatingTile.h"
#include "scripting/content/components/ScriptImage.h"
#include "scripting/content/components/ScriptLabel.h"
#include "scripting/content/components/ScriptPanel.h"
#include "scripting/content/components/ScriptSlider.h"
#include "scripting/content/components/ScriptSliderPack.h"
#include "scripting/content/components/ScriptTable.h"
#include "scripting/content/components/ScriptedViewport.h"

namespace orva::ScriptingApi
{

void registerComponentTypes()
{
    ComponentRegistry::add<ScriptSlider>();
    ComponentRegistry::add<ScriptButton>();
    ComponentRegistry::add<ScriptLabel>();
    ComponentRegistry::add<ScriptComboBox>();
    ComponentRegistry::add<ScriptTable>();
    ComponentRegistry::add<ScriptSliderPack>();
    ComponentRegistry::add<ScriptImage>();
    ComponentRegistry::add<ScriptedViewport>();
    ComponentRegistry::add<ScriptAudioWaveform>();
    ComponentRegistry::add<ScriptFloatingTile>();
    ComponentRegistry::add<ScriptPanel>();
}

} // namespace orva::ScriptingApi
