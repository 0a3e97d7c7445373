#pragma once

#include <array>
#include "base/threads/WeakReference.h"
#include "snex/runtime/CompilerWarning.h"
#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex
{

/** The functions of a compiled program that a signal node calls: whichever the program has, with the signatures below.

        void prepare (double sampleRate, int blockSize, int numChannels)
        void reset()
        void handleEvent (OrvaEvent&)                   or any other struct of numbers in at most 16 bytes. The program may keep a view of it
        float processSample (float)
        void processFrame (block)
        void processChannel (block, int channel)
        void setName (double)                           for each parameter "Name" */
class CallbackCollection
{
public:
    enum CallbackKind { Channel, Frame, Sample, None = -1 };

    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void initialised (const CallbackCollection&) = 0;
        virtual void prepare (double sampleRate, int blockSize, int numChannels) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    struct Parameter
    {
        juce::Identifier name;
        jit::FunctionEntry f;               /**< empty when the signature is wrong */
    };

    /** Looks for all functions of `obj`. */
    void setupCallbacks();

    /** Lets all functions work on another block of class data, see RootClassData::initialiseBlock. */
    void useData (void* classData);

    /** Calls the callback for frames. A program for two channels may be played with one: the other one is silent then. */
    void processFrame (void* classData, float* frame, int numChannels) const;

    static juce::StringArray getParameterNames (const jit::JitObject&);

    /** The setter of that parameter, if it has the right signature. */
    static jit::FunctionEntry getParameterFunction (const juce::String& name, const jit::JitObject&);

    /** A node has no more: later ones are never set. */
    static constexpr size_t maxParameters = 13;

    /** The functions that neither a node nor the program itself calls, with what to write instead. */
    static std::vector<jit::CompilerWarning> findUncalledFunctions (const jit::JitObject&, const juce::String& program);

    /** Keeps the code of all the functions alive. */
    jit::JitObject obj;

    /** The callback to use for single frames, and the one for blocks. */
    std::array<int, 2> bestCallback { None, None };

    std::array<jit::FunctionEntry, 3> callbacks;        /**< by CallbackKind */
    jit::FunctionEntry resetFunction, prepareFunction, eventFunction;
    std::vector<Parameter> parameters;
    orva::WeakReference<Listener> listener;
};

} // namespace snex
