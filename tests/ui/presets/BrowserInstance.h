#pragma once

#include "core/presets/UserPresetHandler.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/ScriptedPrompt.h"
#include "tests/ui/WidgetTestInstance.h"

namespace orva::test
{

/** An instrument with one knob and some presets. */
struct BrowserInstance : ScriptInstance
{
    BrowserInstance() : ScriptInstance (createParts())
    {
        REQUIRE (compile ("Content.makeFrontInterface (100, 100); const var knob = Content.addKnob ('Knob', 0, 0);") == "");
        presets.setTagList ({ "Warm", "R&B" });

        for (auto* path : { "Keys/Pads/Cloud", "Keys/Pads/Warm Air", "Keys/Leads/Knife", "Bass/Deep/Warmth" })
            save (path);
    }

    static ControllerParts createParts()
    {
        ControllerParts parts;
        addInterfaceParts (parts);
        parts.createUserPrompt = [] (MainController&) { return std::make_unique<ScriptedPrompt>(); };
        return parts;
    }

    juce::File getPreset (const juce::String& path)     { return presets.getPaths().getUserPresetFolder().getChildFile (path + ".preset"); }

    void save (const juce::String& path)
    {
        if (! getPreset (path).existsAsFile())
            REQUIRE (presets.getWriter().replaceFile (getPreset (path), presets.getWriter().keepSound(), false).wasOk());
    }

    ScriptedPrompt& getPrompt()                         { return static_cast<ScriptedPrompt&> (getUserPrompt()); }

    UserPresetHandler& presets = getUserPresetHandler();
};

} // namespace orva::test
