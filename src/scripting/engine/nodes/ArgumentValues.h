#pragma once

#include "scripting/engine/nodes/Expression.h"

namespace orva::script
{

/** The arguments of a call as they are written. */
using ArgumentList = std::vector<Operand>;

/** The arguments of one call, evaluated one after the other and kept until it ends. Up to 16 take no memory from the heap. */
class ArgumentValues
{
public:
    explicit ArgumentValues (size_t capacity)
    {
        if (capacity > numInline)
        {
            heap.malloc (capacity);
            values = heap;
        }
    }

    ~ArgumentValues()
    {
        while (count > 0)
            values[--count].~Value();
    }

    void add (Scope& scope, const Operand& argument)
    {
        argument.getInto (scope, *new (values + count++) Value());
    }

    /** Fills up with void. */
    void pad (size_t size)
    {
        while (count < size)
            new (values + count++) Value();
    }

    Value& operator[] (size_t index) noexcept       { return values[index]; }
    const juce::var* data() const noexcept          { return &values->get(); }
    int size() const noexcept                       { return static_cast<int> (count); }

private:
    static constexpr size_t numInline = 16;

    size_t count = 0;
    alignas (Value) char inlineValues[numInline * sizeof (Value)];
    Value* values = reinterpret_cast<Value*> (inlineValues);
    juce::HeapBlock<Value> heap;

    JUCE_DECLARE_NON_COPYABLE (ArgumentValues)
};

} // namespace orva::script
