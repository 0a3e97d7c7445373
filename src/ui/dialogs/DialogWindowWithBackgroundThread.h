#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>

namespace orva
{

class MainController;

/** A dialog with a long task: rows of controls for what the task needs to know, a status line, a progress bar, and buttons.

        class Importer : public DialogWindowWithBackgroundThread
        {
            Importer (MainController& mc) : DialogWindowWithBackgroundThread (mc, "Import")
            {
                addComboBox ("quality", { "Low", "High" }, "Quality");
                addStatusAndButtons (true);
            }

            ~Importer() override            { stopTask(); }
            void runTask() override         { ... }     // on a thread of its own
            void taskFinished() override    { ... }     // on the message thread
        };

        DialogWindowWithBackgroundThread::showOnModalBaseWindow (editor, std::make_unique<Importer> (mc));

    It is shown inside the plug-in's window, and deletes itself when the task has ended or the user cancels it. */
class DialogWindowWithBackgroundThread : public juce::Component,
                                         private juce::AsyncUpdater,
                                         private juce::Timer
{
public:
    DialogWindowWithBackgroundThread (MainController&, const juce::String& title);
    ~DialogWindowWithBackgroundThread() override;

    /** Shows it over the window that this component is in, in place of the dialog that is there. False, and it is gone, when there is none. */
    static bool showOnModalBaseWindow (juce::Component& inWindow, std::unique_ptr<DialogWindowWithBackgroundThread>);

    /** Any thread. A thread that is being stopped shows nothing any more. */
    void showStatusMessage (const juce::String&);
    juce::String getStatusMessage() const                       { return statusLine.getText(); }

    /** As the "OK" button does. */
    void start();

    juce::ComboBox* getComboBox (const juce::String& name) const        { return findRow<juce::ComboBox> (name); }
    juce::TextEditor* getTextEditor (const juce::String& name) const    { return findRow<juce::TextEditor> (name); }

    bool keyPressed (const juce::KeyPress&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void()> onFinish;     /**< called after `taskFinished` */
    std::atomic<double> progress { 0.0 };

protected:
    /** On the task's thread. Ask it often whether it shall exit, and take no message lock but that of a thread:
        juce::MessageManagerLock (juce::Thread::getCurrentThread()). */
    virtual void runTask() = 0;

    /** On the message thread, after that. */
    virtual void taskFinished() = 0;

    /** Tells the user why not, and answers false, when something is missing. */
    virtual bool canStartTask()                                 { return true; }

    /** A button that was added with `addButton` was clicked. */
    virtual void customButtonClicked (const juce::String& name) {}

    /** Every destructor calls it first: the task uses its members. Waits until the task has noticed. */
    void stopTask();

    /** The next end of the task leaves the dialog open, so that it can be started again. Any thread. */
    void stayOpen() noexcept                                    { shouldStayOpen = true; }

    //==============================================================================
    // Rows, from top to bottom. Those with a name are found by it.

    juce::ComboBox& addComboBox (const juce::String& name, const juce::StringArray& items, const juce::String& label);
    juce::TextEditor& addTextEditor (const juce::String& name, const juce::String& text, const juce::String& label);

    /** Keeps its height. */
    void addCustomComponent (std::unique_ptr<juce::Component>, const juce::String& label = {});
    void addStatusAndButtons (bool withOK);
    void addButton (const juce::String& name);

private:
    class Task;

    struct Row
    {
        juce::String label;
        std::unique_ptr<juce::Component> component;
        int height;
    };

    template <typename Type>
    Type* findRow (const juce::String& name) const
    {
        for (auto& row : rows)
            if (row.component->getName() == name)
                return dynamic_cast<Type*> (row.component.get());

        return nullptr;
    }

    void addRow (std::unique_ptr<juce::Component>, const juce::String& label, int height);
    void updateHeight();
    void cancel();
    void close();
    void handleAsyncUpdate() override;
    void timerCallback() override       { shownProgress = progress; }

    const std::unique_ptr<juce::LookAndFeel> lookAndFeel;
    std::vector<Row> rows;
    juce::Label statusLine;
    double shownProgress = 0.0;
    juce::ProgressBar progressBar { shownProgress };
    juce::OwnedArray<juce::TextButton> buttons;
    std::unique_ptr<Task> task;
    std::atomic<bool> shouldStayOpen { false };
    bool startsWithReturn = false;

    JUCE_DECLARE_NON_COPYABLE (DialogWindowWithBackgroundThread)
};

} // namespace orva
