#pragma once

#include "tests/scripting/ScriptInstance.h"
#include "ui/wrappers/ScriptContentComponent.h"
#include "ui/wrappers/Wrappers.h"

namespace orva::test
{

/** Without it controls have no widgets. */
inline void registerWidgets()
{
    static std::once_flag once;
    std::call_once (once, registerComponentWrappers);
}

/** A script module with the interface that its script declares, 400 x 300:

        ScriptedInterface f (R"(Content.addLabel ("A", 10, 20);)");
        f.get<juce::Label> ("A").getText();
*/
struct ScriptedInterface : public ScriptInstance
{
    explicit ScriptedInterface (const juce::String& code, const juce::ValueTree& includedScripts = {}, ControllerParts p = {})
        : ScriptInstance (std::move (p))
    {
        setExternalScripts (includedScripts);
        registerWidgets();

        REQUIRE (compile ("Content.makeFrontInterface (400, 300);\n" + code).toStdString() == "");
        interface = std::make_unique<ScriptContentComponent> (&script);
        interface->setSize (400, 300);
    }

    /** The widget of a control. */
    template <class Widget>
    Widget& get (const char* name)
    {
        auto* widget = dynamic_cast<Widget*> (interface->findWidget (name));
        REQUIRE (widget != nullptr);
        return *widget;
    }

    std::unique_ptr<ScriptContentComponent> interface;
};

} // namespace orva::test
