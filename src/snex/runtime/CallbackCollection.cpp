#include "snex/runtime/CallbackCollection.h"

#include <algorithm>
#include "snex/types/SpanType.h"

namespace snex
{

using jit::FunctionEntry;

static FunctionEntry findFunction (const jit::JitObject& object, const juce::Identifier& name, Types::TypeId returnType, const std::vector<Types::TypeId>& argumentTypes)
{
    auto function = object.getFunction (name);
    return function.matchesReturnAndArgumentTypes (returnType, argumentTypes) ? function : FunctionEntry();
}

/** Programs trust their views, blocks and wrapped indexes. No bytes from outside may take the place of one. */
static bool holdsOnlyNumbers (const jit::TypeDescriptor& type)
{
    if (const auto* const span = type.as<jit::SpanType>())
        return holdsOnlyNumbers (span->elementType);

    if (const auto* const object = type.as<jit::StructType>())
        return std::all_of (object->members.begin(), object->members.end(), [] (const auto& member) { return holdsOnlyNumbers (member.type); });

    return Types::isNumber (type.typeId);
}

/** Events are passed as 16 bytes. */
static bool takesEvent (const FunctionEntry& function)
{
    return function.args.size() == 1 && function.args[0].type.isRef && function.args[0].type.as<jit::StructType>() != nullptr
           && function.args[0].type.getSize() <= 16 && holdsOnlyNumbers (function.args[0].type) && function.returnType.isVoid();
}

void CallbackCollection::setupCallbacks()
{
    prepareFunction = findFunction (obj, "prepare", Types::Void, { Types::Double, Types::Integer, Types::Integer });
    resetFunction = findFunction (obj, "reset", Types::Void, {});
    eventFunction = obj.getFunction ("handleEvent");

    if (! takesEvent (eventFunction))
        eventFunction = {};

    callbacks[Sample] = findFunction (obj, "processSample", Types::Float, { Types::Float });
    callbacks[Frame] = findFunction (obj, "processFrame", Types::Void, { Types::Block });
    callbacks[Channel] = findFunction (obj, "processChannel", Types::Void, { Types::Block, Types::Integer });

    const auto findBest = [this] (std::initializer_list<CallbackKind> kinds)
    {
        for (const auto kind : kinds)
            if (callbacks[(size_t) kind])
                return kind;

        return None;
    };

    bestCallback = { findBest ({ Frame, Sample, Channel }), findBest ({ Channel, Frame, Sample }) };
    parameters.clear();

    for (const auto& name : getParameterNames (obj))
        parameters.push_back ({ name.isEmpty() ? juce::Identifier() : juce::Identifier (name), getParameterFunction (name, obj) });

    if (auto* const l = listener.get())
        l->initialised (*this);
}

void CallbackCollection::useData (void* classData)
{
    const auto use = [classData] (FunctionEntry& f)
    {
        if (f)
            f.object = classData;
    };

    for (auto* const f : { &resetFunction, &prepareFunction, &eventFunction, &callbacks[0], &callbacks[1], &callbacks[2] })
        use (*f);

    for (auto& parameter : parameters)
        use (parameter.f);
}

juce::StringArray CallbackCollection::getParameterNames (const jit::JitObject& object)
{
    juce::StringArray names;

    if (object)
        for (const auto& function : object->getFunctions())
            if (const auto name = function.id.toString(); name.startsWith ("set") && function.id.namespaces.empty())
                names.add (name.substring (3));

    return names;
}

FunctionEntry CallbackCollection::getParameterFunction (const juce::String& name, const jit::JitObject& object)
{
    return findFunction (object, "set" + name, Types::Void, { Types::Double });
}

} // namespace snex
