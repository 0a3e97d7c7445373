#include "ui/wrappers/Wrappers.h"

#include "scripting/content/ComponentWrapperRegistry.h"
#include "ui/wrappers/AudioWaveformWrapper.h"
#include "ui/wrappers/ButtonWrapper.h"
#include "ui/wrappers/ComboBoxWrapper.h"
#include "ui/wrappers/FloatingTileWrapper.h"
#include "ui/wrappers/ImageWrapper.h"
#include "ui/wrappers/LabelWrapper.h"
#include "ui/wrappers/PanelWrapper.h"
#include "ui/wrappers/SliderPackWrapper.h"
#include "ui/wrappers/SliderWrapper.h"
#include "ui/wrappers/TableWrapper.h"
#include "ui/wrappers/ViewportWrapper.h"

namespace orva
{

template <class Wrapper, class Control>
static void addWrapperType()
{
    ComponentWrapperRegistry::add (Control::getClassType(), createComponentWrapper<Wrapper, Control>);
}

void registerComponentWrappers()
{
    using namespace ScriptingApi;

    addWrapperType<AudioWaveformWrapper, ScriptAudioWaveform>();
    addWrapperType<ButtonWrapper, ScriptButton>();
    addWrapperType<ComboBoxWrapper, ScriptComboBox>();
    addWrapperType<FloatingTileWrapper, ScriptFloatingTile>();
    addWrapperType<ImageWrapper, ScriptImage>();
    addWrapperType<LabelWrapper, ScriptLabel>();
    addWrapperType<PanelWrapper, ScriptPanel>();
    addWrapperType<SliderPackWrapper, ScriptSliderPack>();
    addWrapperType<SliderWrapper, ScriptSlider>();
    addWrapperType<TableWrapper, ScriptTable>();
    addWrapperType<ViewportWrapper, ScriptedViewport>();
}

} // namespace orva
