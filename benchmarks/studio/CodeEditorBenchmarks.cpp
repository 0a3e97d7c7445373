// A key press in a script of 10,000 lines, until its change is drawn to memory.

#include "base/debug/SettableDebugInfo.h"
#include "benchmarks/support/Limits.h"
#include "markdown/text/JavascriptTokeniser.h"
#include "studio/code/AutoCompletePopup.h"
#include "tests/support/OffscreenWindow.h"

namespace orva::bench
{

/** A script with 3,000 variables. */
struct LargeProgram : ApiProviderBase::Holder,
                      ApiProviderBase
{
    LargeProgram()
    {
        for (int i = 0; i < 3000; ++i)
        {
            auto& row = *rows.emplace_back (std::make_unique<SettableDebugInfo>());
            row.name = row.codeToInsert = "knob" + juce::String (i);
            row.value = juce::String (i * 0.1);
        }
    }

    ApiProviderBase* getApiProvider() override                          { return this; }
    int getNumDebugObjects() const override                             { return static_cast<int> (rows.size()); }
    // The rows stay the owners. The pointer is good as long as this object, since no row is added
    // or removed after the constructor.
    DebugInformationBase* getDebugInformation (int index) override      { return rows[static_cast<size_t> (index)].get(); }

    std::vector<std::unique_ptr<SettableDebugInfo>> rows;
};

// An editor with the large script in an offscreen window. A benchmark calls press, which handles
// the key and then draws what the key made invalid, so its time covers both.
struct LargeScript
{
    LargeScript()
    {
        juce::String text;

        // Each function takes five lines with the empty one after it, so 2000 of them make the
        // 10,000 lines.
        for (int i = 0; i < 2000; ++i)
            text << "inline function turn" << i << " (component, value)\n{\n    knob" << i << ".setValue (value * 0.5);   // half of it\n}\n\n";

        document.replaceAllContent (text);
        // Otherwise undo could take back the loading of the script as well.
        document.clearUndoHistory();
        editor.setSize (1000, 700);
        // The window comes before the focus, which a component can only take while it is showing.
        window.emplace (editor);
        editor.grabKeyboardFocus();
        // Lines count from 0 and turn1800 starts at 9000, so 9004 is the empty line after its
        // closing brace.
        editor.moveCaretTo ({ document, 9004, 0 }, false);
        editor.scrollToKeepCaretOnScreen();
        // Paints the whole editor once, so that the first key measured doesn't pay for it.
        draw();
    }

    void press (const juce::KeyPress& key)
    {
        window->pressKey (key);
        draw();
    }

    void draw()
    {
        if (const auto areas = window->takeRepaintedArea(); ! areas.isEmpty())
        {
            juce::Graphics g (screen);

            // Painting is clipped to the invalid rectangles, so a key that changes one line costs
            // less than one that moves all lines below it.
            if (g.getInternalContext().clipToRectangleList (areas))
                window->paintEntireComponent (g, true);
        }
    }

    LargeProgram program;
    juce::CodeDocument document;
    JavascriptTokeniser tokeniser;
    // Declared after the document, tokeniser and program that it is given, and before the window
    // that shows it, so that destruction goes the other way round.
    JavascriptCodeEditor editor { document, &tokeniser, &program, "onInit" };
    std::optional<test::OffscreenWindow> window;
    const juce::Image screen { juce::Image::ARGB, 1000, 700, true };
};

static juce::KeyPress getKey (char c)
{
    return c == '\n' ? juce::KeyPress (juce::KeyPress::returnKey) : juce::KeyPress (c, 0, static_cast<juce::juce_wchar> (c));
}

static void keyInLargeScript (benchmark::State& state)
{
    LargeScript script;

    for (auto _ : state)
    {
        script.press (getKey (static_cast<char> (state.range (0))));

        state.PauseTiming();
        // Takes back all that the key changed, so each pass meets the same script. Drawing happens
        // here too, or the next key would be charged for the repaint of the undo.
        script.document.newTransaction();
        script.document.undo();
        script.draw();
        state.ResumeTiming();
    }

    atMost (state, cpuTime, 0.016);
}
// The characters are passed as numbers and become part of the name: the limit for 'a' is printed
// under keyInLargeScript/97.
BENCHMARK (keyInLargeScript)->Arg ('a')->Arg ('(')->Arg ('}')->Arg ('\n')->Unit (benchmark::kMillisecond);

static void keyWithCompletion (benchmark::State& state)
{
    LargeScript script;
    script.press (juce::KeyPress (juce::KeyPress::escapeKey));

    for (auto _ : state)
    {
        script.press (getKey ('k'));

        state.PauseTiming();
        // Removes the k again, and press draws the result, so nothing is left over for the next
        // pass.
        script.press (juce::KeyPress (juce::KeyPress::backspaceKey));
        state.ResumeTiming();
    }

    atMost (state, cpuTime, 0.05);
}
BENCHMARK (keyWithCompletion)->Unit (benchmark::kMillisecond);

static void openCompletion (benchmark::State& state)
{
    LargeScript script;

    for (auto _ : state)
    {
        script.press (juce::KeyPress (juce::KeyPress::escapeKey));

        state.PauseTiming();
        // Only the first Escape of a pass is timed. This second one restores the state from which
        // the next pass starts.
        script.press (juce::KeyPress (juce::KeyPress::escapeKey));
        state.ResumeTiming();
    }

    atMost (state, cpuTime, 0.05);
}
BENCHMARK (openCompletion)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
