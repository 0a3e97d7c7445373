#pragma once

#include "base/threads/WeakReference.h"
#include "snex/runtime/DebugHandler.h"
#include "snex/symbols/BaseScope.h"
#include "snex/symbols/NamespaceHandler.h"

namespace snex::jit
{

namespace Operations { class Statement; }
class CppText;

/** The steps of a compilation: for the class of a program, and then for each of its functions. `Compiler` and `Function` say in which order.

    The optimisation stages are left out when there are no optimisation passes. */
enum class Pass
{
    parseClass,
    completeTypes,          /**< members of structs get their places */
    optimise1,
    bindNames,              /**< class data is laid out, and references find their variables */
    initialiseData,
    resolveSymbols,         /**< calls find their candidates */
    checkTypes,             /**< and conversions are inserted, calls inlined */
    optimise2,
    parseFunctions,
    compileFunctions,
    optimise3,
    generateCode
};

constexpr bool isOptimisation (Pass p) noexcept     { return p == Pass::optimise1 || p == Pass::optimise2 || p == Pass::optimise3; }

/** Shared by the nodes of a program while it is compiled. */
class BaseCompiler
{
public:
    /** Rewrites a program into a better one, node by node. */
    class OptimizationPassBase
    {
    public:
        virtual ~OptimizationPassBase() = default;

        virtual juce::Identifier getName() const = 0;

        /** Comes before each statement of a class or function. */
        virtual void reset() {}

        /** Whether nodes come behind their children, and not before them. */
        virtual bool needsChildrenFirst() const     { return false; }

        /** Looks at one node, and leaves its children to the compiler. @returns whether it has changed the tree */
        virtual bool processStatementInternal (BaseCompiler&, BaseScope&, Operations::Statement&) = 0;
    };

    enum MessageType { Error = 0, Warning = 1, PassMessage = 4 };

    /** Sets the compiler's pass, and the old one at the end. */
    class ScopedPass
    {
    public:
        ScopedPass (BaseCompiler& c, Pass p) : compiler (c), previous (std::exchange (c.currentPass, p)) {}
        ~ScopedPass()       { compiler.currentPass = previous; }

    private:
        BaseCompiler& compiler;
        const Pass previous;

        JUCE_DECLARE_NON_COPYABLE (ScopedPass)
    };

    BaseCompiler (NamespaceHandler& h, GlobalScope& g) : handler (h), globalScope (g) {}

    virtual ~BaseCompiler();

    Pass getCurrentPass() const noexcept            { return currentPass; }

    /** Runs a pass over a node. As an optimisation stage it takes one child after the other, and needs optimisation passes. */
    void executePass (Pass, BaseScope&, Operations::Statement&);

    //==============================================================================
    /** Offers a node to the optimisation pass that is at work. */
    void optimise (BaseScope&, Operations::Statement&);

    bool isOptimisingChildrenFirst() const          { return currentOptimization != nullptr && currentOptimization->needsChildrenFirst(); }

    /** Lets the optimisation passes look at a node, and all below it, until nothing changes any more.

        Without the compiler's own passes, constants are folded all the same. */
    void runOptimizationLoop (BaseScope&, Operations::Statement&, bool useCompilerPasses);

    void addOptimizationPass (std::unique_ptr<OptimizationPassBase>);
    bool hasOptimizationPasses() const noexcept     { return ! passes.empty(); }

    /** Whether calls of functions of the program are replaced by their bodies. */
    bool isInlining() const noexcept                { return inlining; }

    //==============================================================================
    /** Goes to the debug handler with a prefix. */
    void logMessage (int type, const juce::String&) const;
    bool isLogging (int type) const noexcept        { return debugHandler != nullptr && type <= verbosity; }

    NamespaceHandler& handler;
    GlobalScope& globalScope;

    orva::WeakReference<DebugHandler> debugHandler;
    int verbosity = 6;

    /** How many nodes inlined functions have added to the program. */
    int numInlinedNodes = 0;

    /** How many bytes the objects need that the program defines. */
    size_t sizeOfObjects = 0;

    /** The machine code of all functions as text. */
    juce::String assembly;

    /** Hears what C++ would read otherwise, if somebody wants to know. */
    CppText* cppText = nullptr;

private:
    Pass currentPass = Pass::parseClass;
    OptimizationPassBase* currentOptimization = nullptr;
    int numRewrites = 0;
    std::vector<std::unique_ptr<OptimizationPassBase>> passes;
    bool inlining = false;

    JUCE_DECLARE_NON_COPYABLE (BaseCompiler)
};

} // namespace snex::jit
