#include "ui/InterfaceParts.h"
#include "ui/dialogs/WindowPrompt.h"
#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"
#include "ui/lookandfeel/ScriptedWidgetLookAndFeel.h"

namespace orva
{

void addInterfaceParts (ControllerParts& parts)
{
    parts.createLookAndFeel = [] (MainController&) { return std::make_unique<GlobalOrvaLookAndFeel>(); };
    parts.createScriptedLookAndFeel = [] (MainController& controller) { return std::make_unique<ScriptedWidgetLookAndFeel> (&controller); };
    parts.setLookAndFeelFont = [] (juce::LookAndFeel& look, const juce::Font& font)
    {
        if (auto* popupLook = dynamic_cast<PopupLookAndFeel*> (&look))
            popupLook->comboBoxFont = font;
    };

    parts.createUserPrompt = [] (MainController& controller) { return std::make_unique<WindowPrompt> (controller); };
}

} // namespace orva
