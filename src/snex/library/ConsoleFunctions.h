#pragma once

#include "base/threads/LockfreeQueue.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

/** A native object whose functions programs can call. */
class JitCallableObject : public FunctionClass
{
public:
    using FunctionClass::FunctionClass;

protected:
    /** A function that gets this object first. Set its native function and add it. */
    std::unique_ptr<FunctionEntry> createMemberFunction (Types::TypeId returnType, const juce::Identifier& name, const std::vector<Types::TypeId>& argumentTypes);
};

/** The built-in object "Console": prints values, halts the program, and shows the class data.

    Any thread may print. The message thread passes the texts on. */
class ConsoleFunctions final : public JitCallableObject,
                               private juce::Timer
{
public:
    explicit ConsoleFunctions (GlobalScope&);

    /** Begins to pass texts on, when there is somebody who reads them. */
    void startDelivery()                { startTimer (30); }

private:
    struct Output
    {
        TypedValue value;
        juce::String text;              // instead of the value, if it isn't empty
    };

    template <typename Number>
    static Number print (ConsoleFunctions*, Number);
    static void stop (ConsoleFunctions*, int condition);
    static void dump (ConsoleFunctions*);

    template <typename Number>
    void addPrint (Types::TypeId, const juce::String& typeName);

    void timerCallback() override;

    GlobalScope& globalScope;
    orva::LockfreeQueue<Output> queue { 1024 };
};

} // namespace snex::jit
