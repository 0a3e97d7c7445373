#pragma once

#include "base/threads/WeakReference.h"
#include "snex/runtime/BreakpointHandler.h"
#include "snex/runtime/BufferHandler.h"
#include "snex/runtime/DebugHandler.h"
#include "snex/symbols/BaseScope.h"
#include "snex/types/FunctionClass.h"

namespace snex::jit
{

class ConsoleFunctions;

/** The types and functions that programs find when they are compiled, and the memory that they need while they run: it must outlive them.

    Compile one program at a time against it. */
class GlobalScope final : public FunctionClass,
                          public BaseScope
{
public:
    GlobalScope();
    ~GlobalScope() override;

    /** These search the built-in objects. */
    bool hasFunction (const NamespacedIdentifier&) const override;
    void addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier&) const override;

    /** The built-in object of that name, or null. */
    FunctionClass* findObjectClass (const NamespacedIdentifier&) const;

    /** All of them. */
    std::vector<FunctionClass*> getObjectClasses() const;

    void addDebugHandler (DebugHandler*);

    /** Message thread. */
    void sendToDebugHandlers (const juce::String&) const;

    /** Whether anybody would read what programs print. */
    bool hasDebugHandlers() const noexcept                      { return ! debugHandlers.isEmpty(); }

    /** Adds a pass for the compiles to come, such as "ConstantFolding", see OptimizationPassFactory. */
    void addOptimizationPass (const juce::Identifier& id)       { optimizationPasses.addIfNotAlreadyThere (id); }
    const juce::Array<juce::Identifier>& getOptimizationPasses() const noexcept     { return optimizationPasses; }

    BufferHandler& getBufferHandler() noexcept                  { return *bufferHandler; }
    void setBufferHandler (std::unique_ptr<BufferHandler> h)    { bufferHandler = std::move (h); }

    BreakpointHandler breakpointHandler;

    /** The class of the latest compile. */
    orva::WeakReference<BaseScope> currentClassScope;

private:
    std::unique_ptr<BufferHandler> bufferHandler;
    juce::Array<juce::Identifier> optimizationPasses;
    juce::Array<orva::WeakReference<DebugHandler>> debugHandlers;
    const juce::ReferenceCountedObjectPtr<ConsoleFunctions> console;
};

} // namespace snex::jit
