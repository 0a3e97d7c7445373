#include "tests/support/ScriptedPrompt.h"
#include "tests/ui/gallery/Gallery.h"
#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"
#include "ui/widgets/FileNameValuePropertyComponent.h"

using namespace orva;

TEST_CASE ("gallery: rows of properties")
{
    OvPropertyPanelLookAndFeel look;
    test::ScriptedPrompt prompt;
    const juce::Value text ("Upright"), isOn (true), choice (1), folder ("/home/player/Samples"), noFolder (juce::String{});

    test::Gallery gallery (440, 240);
    auto& panel = gallery.add<juce::PropertyPanel> (juce::Rectangle (20, 20, 400, 200));
    panel.setLookAndFeel (&look);
    panel.addSection ("General", { new juce::TextPropertyComponent (text, "Name", 100, false),
                                   new juce::BooleanPropertyComponent (isOn, "Enabled", "On"),
                                   new juce::ChoicePropertyComponent (choice, "Quality of the Preview", { "Draft", "Best" }, { 0, 1 }) });
    panel.addSection ("Folders", { new FileNameValuePropertyComponent ("Samples", {}, folder, prompt),
                                   new FileNameValuePropertyComponent ("Exports", {}, noFolder, prompt) });
    panel.sendLookAndFeelChange();      // the rows copied their colours before they were in the panel
    panel.refreshAll();
    gallery.check ("properties");
}
