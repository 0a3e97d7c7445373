#pragma once

#include "core/threads/SafeFunctionCall.h"

namespace orva
{

class MainController;

/** Puts modules into the playing tree and takes them out. The change itself runs while no voice plays; the interface hears
    of it afterwards, and a removed module is deleted on the message thread. */
class GlobalAsyncModuleHandler
{
public:
    enum class What
    {
        Delete,   ///< the module has left the tree and is to be deleted
        Add
    };

    explicit GlobalAsyncModuleHandler (MainController& c) noexcept : mainController (c) {}

    /** Inserts a module that is ready to play; the function does the insertion. On the scripting thread it has happened
        when this returns. */
    void addAsync (Processor*, const SafeFunctionCall::Function&);

    /** Takes a module out, with the given function, and deletes it. Without a function it has left the tree already. */
    void removeAsync (Processor*, const SafeFunctionCall::Function&);

    /** The interface's side of a change that was made elsewhere. */
    void addPendingUIJob (Processor*, What);

private:
    MainController& mainController;
};

} // namespace orva
