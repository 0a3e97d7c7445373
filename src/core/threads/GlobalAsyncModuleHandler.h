#pragma once

#include <memory>
#include <vector>
#include <juce_events/juce_events.h>
#include "core/threads/SafeFunctionCall.h"

namespace orva
{

class MainController;

/** Puts modules into the playing tree and takes them out. The change itself runs while no voice plays and with the script lock held,
    so scripts may walk the tree; the interface hears of it afterwards, and a removed module is deleted on the message thread as soon as
    nobody can be using it. */
class GlobalAsyncModuleHandler : private juce::Timer
{
public:
    enum class What
    {
        Delete,   ///< the module has left the tree and is to be deleted
        Add
    };

    explicit GlobalAsyncModuleHandler (MainController&) noexcept;
    ~GlobalAsyncModuleHandler() override;

    /** Inserts a module that is ready to play; the function does the insertion. Except on the message thread it has happened when this
        returns. */
    void addAsync (Processor*, const SafeFunctionCall::Function&);

    /** Takes a module out, with the given function, and deletes it if that succeeds. Scripts don't find it from now on, and
        except on the message thread it has left the tree when this returns. Without a function it has left the tree already. */
    void removeAsync (Processor*, const SafeFunctionCall::Function&);

    /** The interface's side of a change that was made elsewhere. */
    void addPendingUIJob (Processor*, What);

    /** Deletes at once what waits for the message thread. For the end of an instance. */
    void deletePendingModules();

private:
    void changeTree (What, const std::function<void()>& change);
    void finish (Processor*, What);
    void deleteUnused();
    void timerCallback() override               { deleteUnused(); }
    std::unique_ptr<Processor> takePending (Processor* moduleOrNullForAny);

    MainController& mainController;
    juce::CriticalSection pendingLock;
    std::vector<std::unique_ptr<Processor>> pendingModules;   // out of the tree, to be deleted
    std::vector<std::unique_ptr<Processor>> unusedModules;    // the interface has forgotten them; message thread

    JUCE_DECLARE_NON_COPYABLE (GlobalAsyncModuleHandler)
};

} // namespace orva
