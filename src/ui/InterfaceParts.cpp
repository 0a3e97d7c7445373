#include "ui/InterfaceParts.h"
#include "ui/dialogs/WindowPrompt.h"
#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"

namespace orva
{

void addInterfaceParts (ControllerParts& parts)
{
    parts.createLookAndFeel = [] (MainController&) { return std::make_unique<GlobalOrvaLookAndFeel>(); };
    parts.createUserPrompt = [] (MainController&) { return std::make_unique<WindowPrompt>(); };
}

} // namespace orva
