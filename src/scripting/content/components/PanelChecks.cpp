#include "scripting/content/components/PanelChecks.h"

#include "base/debug/ScriptComplaint.h"
#include "base/interface/PanelTypes.h"
#include "base/variables/SharedArray.h"
#include "core/controller/MainController.h"
#include "core/controller/SamplerModule.h"
#include "core/data/LookupTableProcessor.h"
#include "core/data/SliderPackProcessor.h"
#include "core/data/WaveformBroadcaster.h"
#include "core/effects/FilterEffect.h"
#include "core/modulation/TimeModulation.h"
#include "modules/effects/AnalyserEffect.h"
#include "modules/effects/CurveEq.h"
#include "modules/midi/MidiPlayer.h"
#include "modules/modulators/AhdsrEnvelope.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::PanelChecks
{

const juce::StringArray& getTypes()
{
    static const auto types = []
    {
        juce::StringArray list;

        for (const auto& panel : panelTypes)
            list.add (panel.id);

        return list;
    }();

    return types;
}

//==============================================================================
template <typename... Types>
static bool isOneOf (const Processor& module)
{
    return ((dynamic_cast<const Types*> (&module) != nullptr) || ...);
}

bool canShow (const juce::String& type, const Processor& module)
{
    static const std::map<juce::String, bool (*) (const Processor&)> panels
    {
        { "AHDSRGraph",                         isOneOf<AhdsrEnvelope> },
        { "AudioAnalyser",                      isOneOf<AnalyserEffect> },
        { "DraggableFilterPanel",               isOneOf<CurveEq> },
        { "FilterDisplay",                      isOneOf<CurveEq, FilterEffect> },
        { "GlobalConnectorStreamingSampler",    isOneOf<SamplerModule> },
        { "MidiOverlayPanel",                   isOneOf<MidiPlayer> },
        { "Plotter",                            isOneOf<TimeModulation> },
        { "SampleMapBrowser",                   isOneOf<SamplerModule> },
        { "SliderPackEditor",                   isOneOf<SliderPackProcessor> },
        { "TableEditor",                        isOneOf<LookupTableProcessor> },
        { "Waveform",                           isOneOf<WaveformBroadcaster> }
    };

    const auto panel = panels.find (type);
    return panel != panels.end() && panel->second (module);
}

//==============================================================================
static void checkModule (const juce::String& type, const juce::String& id, Processor* root)
{
    const auto* module = Processor::findProcessorWithId (root, id);

    if (module == nullptr)
        ScriptComplaint::add ([&] { return "There is no module " + id.quoted() + suggestName (id, Processor::getConnectableProcessorIds (root)); });
    else if (! canShow (type, *module))
        ScriptComplaint::add ([&] { return type + " can't show " + id.quoted() + ", which is a " + module->getName(); });
}

static void checkPanel (const juce::var& description, MainController& controller, juce::String type)
{
    if (description.getDynamicObject() == nullptr)
        return ScriptComplaint::add ([] { return juce::String ("A panel is described by an object, such as { \"Type\": \"Keyboard\" }"); });

    const auto members = ApiHelpers::getMembers (description);
    type = members.contains ("Type") ? members["Type"].toString() : type;
    const auto index = getTypes().indexOf (type);

    if (index < 0)
        return ScriptComplaint::add ([&] { return type.isEmpty() ? juce::String ("The panel has no \"Type\"") : "There is no panel " + type.quoted() + suggestName (type, getTypes()); });

    const auto getNames = [] (const char* names) { return juce::StringArray::fromTokens (names, false); };
    const auto switches = getNames (panelTypes[index].switches), numbers = getNames (panelTypes[index].numbers);
    auto keys = getNames ("Type Title StyleData ColourData LayoutData Font FontSize");

    for (const auto& names : { switches, numbers, getNames (panelTypes[index].others) })
        keys.addArray (names);

    ApiHelpers::checkKeys (description, keys, type);
    ApiHelpers::checkKeys (members["ColourData"], { "bgColour", "textColour", "itemColour1", "itemColour2", "itemColour3" }, "\"ColourData\"");
    ApiHelpers::checkKeys (members["LayoutData"], { "ID", "Size", "Folded", "Visible", "ForceFoldButton", "MinSize" }, "\"LayoutData\"");

    for (const auto& colour : ApiHelpers::getMembers (members["ColourData"]))
        ApiHelpers::colourFromVar (colour.value);

    for (const auto& [name, value] : members)
    {
        const auto key = name.toString(), text = value.toString();

        if (switches.contains (key))
            ApiHelpers::checkKind (key, value, false);
        else if (numbers.contains (key) || key == "FontSize")
            ApiHelpers::checkKind (key, value, 0);
        else if (key == "Font" && text.isNotEmpty())
            controller.getFontFromString (text, 14.0f);
        else if ((key == "ProcessorId" || key == "SamplerId") && text.trim().isNotEmpty())
            checkModule (type, text, getRootProcessor (&controller));
    }

    if (members.contains ("Type") && keys.contains ("ProcessorId") && members["ProcessorId"].toString().isEmpty())
        ScriptComplaint::add ([&] { return type + " shows a module, and nothing without its \"ProcessorId\""; });

    if (members["PopoutData"].getDynamicObject() != nullptr)
        checkPanel (members["PopoutData"], controller, {});

    if (members["Content"].isArray())
        for (const auto& child : SharedArray (members["Content"]).copy())
            checkPanel (child, controller, {});
}

void check (const juce::var& description, MainController& controller, const juce::String& type)
{
    if (ScriptComplaint::isListening())
        checkPanel (script::cloneDeeply (description), controller, type);       // which tells the script of an object that contains itself
}

} // namespace orva::PanelChecks
