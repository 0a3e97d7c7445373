#include "ui/widgets/FileNameValuePropertyComponent.h"
#include "base/prompts/UserPrompt.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

FileNameValuePropertyComponent::FileNameValuePropertyComponent (const juce::String& rowName, const juce::File& startFolder,
                                                                const juce::Value& valueToControl, UserPrompt& userPrompt)
    : juce::PropertyComponent (rowName, 25), start (startFolder), value (valueToControl), prompt (userPrompt)
{
    addAndMakeVisible (component);
}

void FileNameValuePropertyComponent::refresh()
{
    component.editor.setText (value.toString(), false);
    component.editor.applyColourToAllText (component.editor.findColour (juce::TextEditor::textColourId));
}

//==============================================================================
FileNameValuePropertyComponent::MyFunkyFilenameComponent::MyFunkyFilenameComponent (FileNameValuePropertyComponent& row)
    : parent (row)
{
    addAndMakeVisible (editor);
    editor.setFont (EmbeddedFonts::getBoldFont (14.0f));
    editor.setJustification (juce::Justification::centredLeft);
    editor.setIndents (editor.getLeftIndent(), 0);
    editor.setSelectAllWhenFocused (true);
    editor.setTextToShowWhenEmpty ("No folder selected", juce::Colours::grey);
    editor.onReturnKey = editor.onFocusLost = [this] { updateValueFromText(); };

    addAndMakeVisible (browseButton);
    browseButton.setLookAndFeel (&buttonLook);
    browseButton.onClick = [this] { browse(); };
}

FileNameValuePropertyComponent::MyFunkyFilenameComponent::~MyFunkyFilenameComponent()
{
    browseButton.setLookAndFeel (nullptr);
}

void FileNameValuePropertyComponent::MyFunkyFilenameComponent::resized()
{
    auto area = getLocalBounds();
    browseButton.setBounds (area.removeFromRight (60));
    area.removeFromRight (5);
    editor.setBounds (area);
}

/** Takes the path as it was typed: one below "~" stays valid on another computer. */
void FileNameValuePropertyComponent::MyFunkyFilenameComponent::updateValueFromText()
{
    const auto text = editor.getText();

    if (text.isEmpty() || (juce::File::isAbsolutePath (text) && juce::File (text).isDirectory()))
        parent.value = text;
}

void FileNameValuePropertyComponent::MyFunkyFilenameComponent::browse()
{
    const UserPrompt::FileQuestion question { UserPrompt::FileQuestion::Purpose::folder, "Select Folder", parent.start, {} };

    parent.prompt.askFile (question, [row = juce::Component::SafePointer (&parent)] (const juce::File& folder)
    {
        if (row == nullptr || folder == juce::File())
            return;

        row->value = folder.getFullPathName();
        row->refresh();
    });
}

} // namespace orva
