#include "ui/dialogs/WindowPrompt.h"
#include "core/controller/MainController.h"
#include "core/presets/UserPresetHandler.h"
#include "core/settings/GlobalSettingManager.h"
#include "ui/dialogs/MessageWithIcon.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

static bool hasDisplay()
{
    return ! juce::Desktop::getInstance().getDisplays().displays.isEmpty();
}

/** Has the look that the instance has when it opens. */
class WindowPrompt::Window : public juce::AlertWindow
{
public:
    Window (MainController& controller, const juce::String& title, const Text& text, Icon icon)
        : juce::AlertWindow (title, {}, juce::MessageBoxIconType::NoIcon)
        , look (createAlertWindowLookAndFeel (controller))
        , scaleOfInterface ((float) controller.getGlobalSettingManager().getScaleFactor())
    {
        setLookAndFeel (look.get());

        // JUCE's own text would be gone where a script draws the window.
        message = std::make_unique<MessageWithIcon> (icon, *look, text);
        juce::Component* shown = message.get();

        // A licence, perhaps: the buttons below it stay on the screen.
        if (const auto maxHeight = (int) ((float) getScreen().getHeight() / scaleOfInterface) * 2 / 3; message->getHeight() > maxHeight)
        {
            scroller.setViewedComponent (message.get(), false);
            scroller.setScrollBarsShown (true, false);
            scroller.getVerticalScrollBar().setColour (juce::ScrollBar::thumbColourId, juce::Colours::white.withAlpha (0.5f));
            scroller.setSize (message->getWidth() + scroller.getScrollBarThickness(), maxHeight);
            shown = &scroller;
        }

        addCustomComponent (shown);

        // JUCE leaves a twentieth of the height below the buttons, which would lie on the end of a long text.
        if (shown->getHeight() > 300)
        {
            space.setSize (1, shown->getHeight() / 20);
            addCustomComponent (&space);
        }
    }

    float getDesktopScaleFactor() const override    { return scale * juce::AlertWindow::getDesktopScaleFactor(); }

    /** Shortcuts of JUCE's buttons also hear of a Return on "Cancel", and while the host is busy they come first. */
    bool keyPressed (const juce::KeyPress& key) override
    {
        if (key != juce::KeyPress::returnKey)
            return juce::AlertWindow::keyPressed (key);

        triggerButtonClick ("OK");
        return true;
    }

    /** As large as the interface, unless the screen is too small. Call it when all is in its place. */
    void growWithInterface()
    {
        const auto screen = getScreen().toFloat();
        const auto largest = juce::jmin (screen.getWidth() / (float) getWidth(), screen.getHeight() / (float) getHeight());

        scale = juce::jmin (juce::jmax (1.0f, largest), scaleOfInterface);
        setCentrePosition ((screen.getCentre() / scale).roundToInt());
    }

private:
    static juce::Rectangle<int> getScreen()         { return juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea; }

    const std::unique_ptr<juce::LookAndFeel> look;
    const float scaleOfInterface;
    float scale = 1.0f;
    std::unique_ptr<MessageWithIcon> message;
    juce::Viewport scroller;
    juce::Component space;
};

WindowPrompt::~WindowPrompt()
{
    for (auto& window : windows)
        window.deleteAndZero();
}

void WindowPrompt::open (std::unique_ptr<Window> window, std::initializer_list<Button> buttons, std::function<void (int)> callback)
{
    for (const auto& button : buttons)
        window->addButton (button.text, button.result);

    window->growWithInterface();
    std::erase (windows, nullptr);
    windows.emplace_back (window.get());

    std::function<void (int)> answer = [this, callback = std::move (callback)] (int result)
    {
        controller.getUserPresetHandler().noteUserAction();     // the window of the interface hasn't heard the key
        callback (result);
    };

    window.release()->enterModalState (true, juce::ModalCallbackFunction::create (whileAlive (std::move (answer))), true);
}

void WindowPrompt::showMessage (const juce::String& title, const Text& text, Icon icon, std::function<void()> closed)
{
    if (! hasDisplay())
        return UnattendedPrompt::showMessage (title, text, icon, std::move (closed));

    open (std::make_unique<Window> (controller, title, text, icon), { { "OK", 0 } }, [closed = std::move (closed)] (int)
    {
        if (closed != nullptr)
            closed();
    });
}

void WindowPrompt::askYesNo (const juce::String& title, const Text& text, std::function<void (bool)> answer)
{
    if (! hasDisplay())
        return UnattendedPrompt::askYesNo (title, text, std::move (answer));

    open (std::make_unique<Window> (controller, title, text, Icon::question), { { "OK", 1 }, { "Cancel", 0 } },
          [answer = std::move (answer)] (int result)
    {
        if (answer != nullptr)
            answer (result == 1);
    });
}

void WindowPrompt::askName (const juce::String& title, const juce::String& message, const juce::String& suggestion,
                            std::function<void (std::optional<juce::String>)> answer)
{
    if (! hasDisplay())
        return UnattendedPrompt::askName (title, message, suggestion, std::move (answer));

    static const juce::String editorName ("Name");

    auto window = std::make_unique<Window> (controller, title, message, Icon::none);
    window->addTextEditor (editorName, suggestion);

    const juce::Component::SafePointer<juce::AlertWindow> weak (window.get());

    open (std::move (window), { { "OK", 1 }, { "Cancel", 0 } },
          [answer = std::move (answer), weak] (int result)
    {
        if (answer != nullptr)
            answer (result == 1 && weak != nullptr ? std::optional (weak->getTextEditorContents (editorName)) : std::nullopt);
    });

    // The window has taken the keyboard for itself. It would select everything again whenever the keyboard comes back.
    if (weak != nullptr)
    {
        // A window manager may give the window the keyboard later: JUCE would hand it to the first button.
        for (auto* child : weak->getChildren())
            if (dynamic_cast<juce::Button*> (child) != nullptr)
                child->setWantsKeyboardFocus (false);

        auto& editor = *weak->getTextEditor (editorName);
        editor.setSelectAllWhenFocused (false);
        editor.grabKeyboardFocus();
        editor.selectAll();
    }
}

//==============================================================================
static int getChooserFlags (UserPrompt::FileQuestion::Purpose purpose)
{
    using Chooser = juce::FileBrowserComponent;
    using Purpose = UserPrompt::FileQuestion::Purpose;

    switch (purpose)
    {
        case Purpose::save:    return Chooser::saveMode | Chooser::canSelectFiles | Chooser::warnAboutOverwriting;
        case Purpose::folder:  return Chooser::openMode | Chooser::canSelectDirectories;
        default:               return Chooser::openMode | Chooser::canSelectFiles;
    }
}

void WindowPrompt::askFile (const FileQuestion& question, std::function<void (juce::File)> answer)
{
    if (! hasDisplay())
        return UnattendedPrompt::askFile (question, std::move (answer));

    cancelFileQuestion();
    fileAnswer = std::move (answer);
    fileChooser = std::make_unique<juce::FileChooser> (question.title, question.start, question.patterns);

    fileChooser->launchAsync (getChooserFlags (question.purpose), [this] (const juce::FileChooser& chooser)
    {
        controller.getUserPresetHandler().noteUserAction();     // nor a click in a window of the desktop

        if (const auto answerNow = std::exchange (fileAnswer, nullptr))
            answerNow (chooser.getResult());
    });
}

void WindowPrompt::cancelFileQuestion()
{
    fileChooser.reset();

    if (auto pending = std::exchange (fileAnswer, nullptr))
        juce::MessageManager::callAsync ([pending = whileAlive (std::move (pending))] { pending ({}); });
}

} // namespace orva
