/*
 * Holds the built-in objects and answers lookups by asking them in turn, the console first. The
 * console is a member of its own and MathFunctions a shared instance among the sub classes, so
 * getObjectClasses() joins them into one list for the searches. Messages are passed on to the
 * debug handlers that were added.
 */
#include "snex/runtime/GlobalScope.h"

#include "snex/library/ConsoleFunctions.h"
#include "snex/library/MathFunctions.h"

namespace snex::jit
{

GlobalScope::GlobalScope()
    : FunctionClass (NamespacedIdentifier()), BaseScope ({}, nullptr),
      bufferHandler (std::make_unique<BufferHandler>()), console (new ConsoleFunctions (*this))
{
    addSubClass (&MathFunctions::getInstance());
}

// It stands here because ConsoleFunctions is incomplete in the header, and releasing the console
// needs the full type.
GlobalScope::~GlobalScope() = default;

bool GlobalScope::hasFunction (const NamespacedIdentifier& id) const
{
    const auto classes = getObjectClasses();
    return std::any_of (classes.begin(), classes.end(), [&] (const auto* c) { return c->hasFunction (id); });
}

void GlobalScope::addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier& id) const
{
    for (const auto* const c : getObjectClasses())
        c->addMatchingFunctions (matches, id);
}

FunctionClass* GlobalScope::findObjectClass (const NamespacedIdentifier& id) const
{
    for (auto* const c : getObjectClasses())
        if (c->classSymbol == id)
            return c;

    return nullptr;
}

std::vector<FunctionClass*> GlobalScope::getObjectClasses() const
{
    std::vector<FunctionClass*> classes { console.get() };
    classes.insert (classes.end(), subClasses.begin(), subClasses.end());
    return classes;
}

void GlobalScope::addDebugHandler (DebugHandler* handler)
{
    if (handler == nullptr)
        return;

    debugHandlers.addIfNotAlreadyThere (handler);
    console->startDelivery();
}

void GlobalScope::sendToDebugHandlers (const juce::String& text) const
{
    // The references are weak: a deleted handler gives null and is passed over, while its entry
    // stays in the list.
    for (const auto& handler : debugHandlers)
        if (auto* const h = handler.get())
            h->logMessage (text);
}

} // namespace snex::jit
