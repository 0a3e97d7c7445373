#pragma once

#include <map>
#include <memory>
#include "snex/nodes/NodeVisitor.h"
#include "snex/runtime/Compiler.h"

namespace snex::test
{

/** Runs a compiled program the slow way: node by node, with all variables in memory. Machine code must do the same.

    The walker uses a block of class data of its own, which begins like that of the class. */
class TreeWalker
{
public:
    TreeWalker (jit::Operations::SyntaxTree&, const jit::RootClassData&);

    jit::TypedValue call (const juce::String& function, const std::vector<jit::TypedValue>& arguments);

    char* getData() noexcept            { return data.get(); }

private:
    /** A number, four floats, or where an object or a block lies. */
    struct Value
    {
        jit::TypedValue number;
        std::array<float, 4> lanes {};
        char* address = nullptr;
    };

    enum class Flow { Next, Break, Continue, Return };

    struct Frame;

    Value callFunction (jit::Operations::Function&, char* object, std::vector<Value> arguments);
    Value callNative (const jit::FunctionEntry&, const std::vector<Value>& arguments);

    Flow run (jit::Operations::Statement&);
    Flow runChildren (jit::Operations::Statement&);
    Flow runLoop (jit::Operations::Loop&);
    Flow runInlinedFunction (jit::Operations::StatementBlock&);
    void define (jit::Operations::ComplexTypeDefinition&);
    void assign (jit::Operations::Assignment&);

    Value evaluate (jit::Operations::Expression&);
    Value evaluateBinaryOp (jit::Operations::BinaryOp&);
    Value evaluateCall (jit::Operations::FunctionCall&);
    char* getAddress (jit::Operations::Expression&);
    char* getElement (jit::Operations::Subscript&);

    static Value calculate (jit::Token, const Value&, const Value&, const jit::TypeDescriptor&);
    static Value read (const char* address, const jit::TypeDescriptor&);
    static void write (char* address, const jit::TypeDescriptor&, const Value&);
    char* allocate (size_t size);

    std::vector<jit::Operations::Function*> functions;
    juce::HeapBlock<char> data;
    std::vector<std::unique_ptr<char[]>> memory;
    Frame* frame = nullptr;
    float spareCell = 0.0f;
};

} // namespace snex::test
