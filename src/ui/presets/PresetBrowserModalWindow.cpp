#include "ui/presets/PresetBrowserModalWindow.h"
#include "core/presets/PresetBrowserFileHelpers.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

PresetBrowser::ModalWindow::ModalWindow (PresetBrowser& browser)
    : PresetBrowserChildComponentBase (&browser), look (createAlertWindowLookAndFeel (*browser.getController())), input (&browser)
{
    input.setColour (juce::TextEditor::highlightColourId, juce::Colours::white);
    input.setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::black);
    input.onReturn = [this] { answer (true); };
    input.onEscape = [this] { answer (false); };
    addChildComponent (input);

    for (auto* button : { &okButton, &cancelButton })
    {
        button->setLookAndFeel (look.get());
        button->onClick = [this, button] { answer (button == &okButton); };
        addAndMakeVisible (button);
    }

    setWantsKeyboardFocus (true);
}

PresetBrowser::ModalWindow::~ModalWindow()
{
    okButton.setLookAndFeel (nullptr);
    cancelButton.setLookAndFeel (nullptr);
}

bool PresetBrowser::ModalWindow::asksForName() const
{
    return ! actions.empty() && (actions.back().kind == PendingAction::Rename || actions.back().kind == PendingAction::Add);
}

void PresetBrowser::ModalWindow::pushAction (PendingAction action)
{
    input.setText (action.text, juce::dontSendNotification);
    actions.push_back (std::move (action));
    showTopAction();
}

void PresetBrowser::ModalWindow::showTopAction()
{
    input.setVisible (asksForName());
    setVisible (! actions.empty());
    repaint();

    if (input.isVisible())
        input.showEditor();
    else if (isShowing())
        grabKeyboardFocus();
}

void PresetBrowser::ModalWindow::answer (bool isConfirmed)
{
    if (actions.empty())
        return;

    auto action = std::move (actions.back());
    actions.pop_back();
    action.text = input.getText (true);
    input.finishEditing();

    if (isConfirmed)
    {
        if (const auto result = getBrowser()->perform (action); result.failed())
        {
            action.problem = result.getErrorMessage();
            return pushAction (std::move (action));
        }
    }

    if (! actions.empty())
        input.setText (actions.back().text, juce::dontSendNotification);

    showTopAction();
}

bool PresetBrowser::ModalWindow::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::escapeKey && key != juce::KeyPress::returnKey)
        return false;

    answer (key == juce::KeyPress::returnKey);
    return true;
}

//==============================================================================
void PresetBrowser::ModalWindow::paint (juce::Graphics& g)
{
    static constexpr const char *verbs[] { "", "Rename ", "Add new ", "Delete ", "Replace " }, *things[] { "", "Bank", "Category", "User Preset" };

    const auto action = actions.empty() ? PendingAction() : actions.back();
    auto text = action.problem;

    if (text.isEmpty())
    {
        const auto ask = [] (const char* verb, const juce::File& file)
        {
            return "Are you sure you want to " + juce::String (verb) + " the file " + PresetBrowserFileHelpers::getDisplayName (file) + "?";
        };

        text = action.kind == PendingAction::Delete ? ask ("delete", action.source) : action.kind == PendingAction::Replace ? ask ("replace", action.target)
                                                                            : juce::String (asksForName() ? "Enter the name" : "");
    }

    getBrowserLook().drawPresetBrowserDialog (g, input.getBounds().expanded (50), input.isVisible() ? input.getBounds() : juce::Rectangle<int>(),
                                              juce::String (verbs[(int) action.kind]) + things[action.columnIndex + 1], text);
}

void PresetBrowser::ModalWindow::resized()
{
    input.setBounds (getLocalBounds().withSizeKeepingCentre (300, 30));
    okButton.setBounds (input.getX(), input.getBottom() + 20, 100, 30);
    cancelButton.setBounds (input.getRight() - 100, input.getBottom() + 20, 100, 30);
}

} // namespace orva
