/*
 * Picks the functions of a compiled program that a node calls, by name and signature, and ties
 * them to the data of an object. setupCallbacks() comes first and fills the entries from `obj`;
 * useData() then points those that were found at the class data. processFrame() takes the data
 * from its caller instead. findUncalledFunctions() makes the same choice on a node of its own, and
 * warns of functions that were left out.
 */
#include "snex/runtime/CallbackCollection.h"

#include <algorithm>
#include <map>
#include "snex/text/TokenIterator.h"
#include "snex/types/SpanType.h"

namespace snex
{

using jit::FunctionEntry;

// Looks through all overloads, and only outside of namespaces. An empty entry means that there is
// no match, and callers test for it as for a bool.
static FunctionEntry findFunction (const jit::JitObject& object, const juce::Identifier& name, Types::TypeId returnType, const std::vector<Types::TypeId>& argumentTypes)
{
    // The program may have others of that name for itself.
    if (object)
        for (const auto& function : object->getFunctions())
            if (function.id == jit::NamespacedIdentifier (name) && function.matchesReturnAndArgumentTypes (returnType, argumentTypes))
                return function;

    return {};
}

/** Programs trust their views, blocks and wrapped indexes. No bytes from outside may take the place of one. */
static bool holdsOnlyNumbers (const jit::TypeDescriptor& type)
{
    // Goes down to the innermost types: a span of spans of float passes, and a struct fails as
    // soon as one member is a block.
    if (const auto* const span = type.as<jit::SpanType>())
        return holdsOnlyNumbers (span->elementType);

    if (const auto* const object = type.as<jit::StructType>())
        return std::all_of (object->members.begin(), object->members.end(), [] (const auto& member) { return holdsOnlyNumbers (member.type); });

    return Types::isNumber (type.typeId);
}

/** Events are passed as 16 bytes. */
static bool takesEvent (const FunctionEntry& function)
{
    // The number of arguments is tested first, as the rest reads args[0]. A struct of four ints
    // has 16 bytes and passes; with a fifth it is too large.
    return function.args.size() == 1 && function.args[0].type.isRef && function.args[0].type.as<jit::StructType>() != nullptr
           && function.args[0].type.getSize() <= 16 && holdsOnlyNumbers (function.args[0].type) && function.returnType.isVoid();
}

void CallbackCollection::setupCallbacks()
{
    prepareFunction = findFunction (obj, "prepare", Types::Void, { Types::Double, Types::Integer, Types::Integer });
    resetFunction = findFunction (obj, "reset", Types::Void, {});
    // Looked up by name alone, because the struct of the argument belongs to the program.
    // takesEvent() checks the signature afterwards.
    eventFunction = obj.getFunction ("handleEvent");

    if (! takesEvent (eventFunction))
        eventFunction = {};

    callbacks[Sample] = findFunction (obj, "processSample", Types::Float, { Types::Float });
    callbacks[Frame] = findFunction (obj, "processFrame", Types::Void, { Types::Block });
    callbacks[Channel] = findFunction (obj, "processChannel", Types::Void, { Types::Block, Types::Integer });

    // Gives the first kind in the list that the program has, so the order of the list is the
    // preference.
    const auto findBest = [this] (std::initializer_list<CallbackKind> kinds)
    {
        for (const auto kind : kinds)
            if (callbacks[(size_t) kind])
                return kind;

        return None;
    };

    // With processSample and processChannel, the first choice is Sample and the second Channel.
    // With processFrame alone both are Frame, and without a callback both are None.
    bestCallback = { findBest ({ Frame, Sample, Channel }), findBest ({ Channel, Frame, Sample }) };
    parameters.clear();

    // A setter whose arguments don't fit keeps its place in the list with an empty function, so
    // users of `parameters` must test `f`. A function called just "set" has an empty name, which
    // gets a null Identifier.
    for (const auto& name : getParameterNames (obj))
        parameters.push_back ({ name.isEmpty() ? juce::Identifier() : juce::Identifier (name), getParameterFunction (name, obj) });

    // Comes last, so that the listener finds all callbacks and parameters in place.
    if (auto* const l = listener.get())
        l->initialised (*this);
}

void CallbackCollection::useData (void* classData)
{
    const auto use = [classData] (FunctionEntry& f)
    {
        // Entries that weren't found stay as they are.
        if (f)
            f.object = classData;
    };

    // Pointers, as the entries themselves must change and not copies of them.
    for (auto* const f : { &resetFunction, &prepareFunction, &eventFunction, &callbacks[0], &callbacks[1], &callbacks[2] })
        use (*f);

    for (auto& parameter : parameters)
        use (parameter.f);
}

// Needs a valid `obj` and a program with processFrame, since neither is tested here. `frame` holds
// one sample for each channel.
void CallbackCollection::processFrame (void* classData, float* frame, int numChannels) const
{
    obj->getData().clearSpareCell (classData);
    jit::TypedValue block (frame, numChannels);
    callbacks[Frame].callWith (classData, &block);
}

juce::StringArray CallbackCollection::getParameterNames (const jit::JitObject& object)
{
    juce::StringArray names;

    // "setGain" gives "Gain", and its overloads give that name once. The order of the functions
    // becomes the order of the parameters.
    if (object)
        for (const auto& function : object->getFunctions())
            if (const auto name = function.id.toString(); name.startsWith ("set") && function.id.namespaces.empty())
                names.addIfNotAlreadyThere (name.substring (3));

    return names;
}

FunctionEntry CallbackCollection::getParameterFunction (const juce::String& name, const jit::JitObject& object)
{
    return findFunction (object, "set" + name, Types::Void, { Types::Double });
}

//==============================================================================
/** Where all names of a program stand. */
static std::map<juce::String, std::vector<int>> findLinesOfNames (const juce::String& program)
{
    std::map<juce::String, std::vector<int>> lines;

    for (jit::ParserHelpers::TokenIterator token { jit::CodeLocation (program) }; token.currentType != jit::Token::eof;)
    {
        // The line is read before parseIdentifier() moves on to the next token. Tokens come in the
        // order of the text, so the first entry for a name is its first appearance.
        if (const auto line = token.location.getLineNumber(); token.currentType == jit::Token::identifier)
            lines[token.parseIdentifier().toString()].push_back (line);
        else
            token.skip();
    }

    return lines;
}

/** How a function of that name has to look for a node to call it. */
static juce::String getExpectedSignature (const juce::String& name)
{
    // The name is cut out between the first space and the bracket: "void reset()" gives "reset".
    for (const auto* signature : { "void prepare (double sampleRate, int blockSize, int numChannels)", "void reset()", "void handleEvent (OrvaEvent& event)",
                                   "float processSample (float input)", "void processFrame (block frame)", "void processChannel (block samples, int channel)" })
        if (juce::String (signature).fromFirstOccurrenceOf (" ", false, false).upToFirstOccurrenceOf ("(", false, false).trim() == name)
            return signature;

    return name.startsWith ("set") && name.length() > 3 ? "void " + name + " (double value)" : juce::String();
}

// Needs a valid object, as its functions are read without a test.
std::vector<jit::CompilerWarning> CallbackCollection::findUncalledFunctions (const jit::JitObject& object, const juce::String& program)
{
    CallbackCollection node;
    node.obj = object;
    node.setupCallbacks();

    std::vector<jit::NamespacedIdentifier> called { node.prepareFunction.id, node.resetFunction.id, node.eventFunction.id };

    for (const auto& callback : node.callbacks)
        called.push_back (callback.id);

    // Setters beyond maxParameters don't count as called, and so get a warning below.
    for (size_t i = 0; i < juce::jmin (maxParameters, node.parameters.size()); ++i)
        called.push_back (node.parameters[i].f.id);

    const auto lines = findLinesOfNames (program);
    std::vector<jit::CompilerWarning> warnings;

    for (const auto& function : object->getFunctions())
    {
        const auto name = function.id.id.toString();
        const auto found = lines.find (name);

        // Compares names and not signatures, so another overload of a called function gets no
        // warning. A function whose name doesn't stand in the program's text is passed over too,
        // as there is no line to point at.
        if (! function.id.namespaces.empty() || std::find (called.begin(), called.end(), function.id) != called.end() || found == lines.end())
            continue;

        const auto expected = getExpectedSignature (name);

        // A setter with the right signature can only be here because the parameters have run out.
        // setGain (float) has the wrong one and is told "void setGain (double value)". Any other
        // name is reported only if it stands in the program once, which is its definition without
        // a call.
        if (function.matchesReturnAndArgumentTypes (Types::Void, { Types::Double }) && expected.endsWith ("(double value)"))
            warnings.push_back ({ found->second.front(), name + " is never called: a node has no more than " + juce::String (maxParameters) + " parameters", {}, {} });
        else if (expected.isNotEmpty())
            warnings.push_back ({ found->second.front(), "the node never calls this " + name + ": write " + expected, {}, {} });
        else if (found->second.size() == 1)
            warnings.push_back ({ found->second.front(), name + " is never called: a node calls prepare, reset, handleEvent, processSample, processFrame, processChannel, and setGain for a knob \"Gain\"", {}, {} });
    }

    return warnings;
}

} // namespace snex
