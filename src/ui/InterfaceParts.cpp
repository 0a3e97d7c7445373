#include "ui/InterfaceParts.h"
#include "base/icons/ChainBarPathFactory.h"
#include "core/controller/MainController.h"
#include "markdown/providers/GlobalPathProvider.h"
#include "ui/dialogs/WindowPrompt.h"
#include "ui/documentation/NodeComment.h"
#include "ui/documentation/ProjectDocDatabaseHolder.h"
#include "ui/documentation/TopbarPaths.h"
#include "ui/lookandfeel/ScriptedWidgetLookAndFeel.h"

namespace orva
{

void addInterfaceParts (ControllerParts& parts)
{
    parts.createLookAndFeel = [] (MainController& controller) { return std::make_unique<ScriptedWidgetLookAndFeel> (&controller); };
    parts.setLookAndFeelFont = [] (juce::LookAndFeel& look, const juce::Font& font)
    {
        if (auto* popupLook = dynamic_cast<PopupLookAndFeel*> (&look))
            popupLook->comboBoxFont = font;
    };

    parts.createProjectDocHolder = [] (MainController& controller) { return std::make_shared<ProjectDocDatabaseHolder> (controller.getEmbeddedDocumentation()); };
    parts.createUserPrompt = [] (MainController& controller) { return std::make_unique<WindowPrompt> (controller); };

    // For the whole process
    installNodeCommentMeasurer();
    MarkdownParser::GlobalPathProvider::addFactory (std::make_unique<ChainBarPathFactory>());
    MarkdownParser::GlobalPathProvider::addFactory (std::make_unique<TopbarPaths>());
}

} // namespace orva
