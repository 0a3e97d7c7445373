#include <doctest/doctest.h>

#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/ScriptedPrompt.h"
#include "ui/widgets/FileNameValuePropertyComponent.h"

using namespace orva;

TEST_CASE ("a folder is typed or chosen in its row")
{
    const juce::TemporaryFile temporary;
    const auto folder = temporary.getFile();
    folder.createDirectory();

    test::ScriptedPrompt prompt;
    juce::Value value ("/before");
    FileNameValuePropertyComponent row ("Folder", {}, value, prompt);
    row.setSize (400, 25);
    test::OffscreenWindow window (row);
    row.refresh();

    auto& content = *row.getChildComponent (0);
    auto& editor = dynamic_cast<juce::TextEditor&> (*content.getChildComponent (0));
    CHECK (editor.getText() == "/before");

    struct Case { juce::String typed, stored; };

    for (const auto& [typed, stored] : { Case { folder.getFullPathName(), folder.getFullPathName() }, { "relative", folder.getFullPathName() },
                                         { "/no/such/folder", folder.getFullPathName() }, { "~", "~" }, { "", "" } })
    {
        editor.setText (typed, false);
        editor.onReturnKey();
        CHECK (value.toString() == stored);
    }

    const juce::Point browse { (float) content.getWidth() - 10.0f, 10.0f };
    prompt.answers = { folder, test::ScriptedPrompt::Cancel() };
    window.click (content, browse);
    CHECK (test::waitUntil ([&] { return editor.getText() == folder.getFullPathName(); }));

    window.click (content, browse);
    CHECK (test::waitUntil ([&] { return prompt.answers.empty(); }));
    CHECK (value.toString() == folder.getFullPathName());
    folder.deleteRecursively();
}
