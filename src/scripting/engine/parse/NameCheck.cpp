#include "scripting/engine/parse/NameCheck.h"

#include <set>
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/nodes/Access.h"
#include "scripting/engine/nodes/References.h"
#include "scripting/engine/root/RootObject.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script::NameCheck
{

namespace
{
    struct Use { CodeLocation place; juce::Identifier name; };
    struct Call { CodeLocation place; const Constant& object; juce::Identifier function; int numArguments; };

    struct Names
    {
        std::vector<Use> uses;
        std::vector<Call> calls;
        std::set<juce::String> declared;
    };

    Names& getNames()    { return ScriptComplaint::ofThisThread<Names>(); }
}

void begin()
{
    if (! ScriptComplaint::isListening())
        return;

    getNames() = {};
    getNames().declared.insert ("this");     // every function has it
}

void use (const CodeLocation& place, const juce::Identifier& name)
{
    if (ScriptComplaint::isListening())
        getNames().uses.push_back ({ place, name });
}

void declare (const juce::Identifier& name)
{
    if (ScriptComplaint::isListening())
        getNames().declared.insert (name.toString());
}

void call (const CodeLocation& place, const Expression& callee, size_t numArguments)
{
    const auto* method = ScriptComplaint::isListening() ? dynamic_cast<const DotOperator*> (&callee) : nullptr;

    if (const auto* object = method != nullptr ? dynamic_cast<const ConstReference*> (&*method->parent) : nullptr)
        getNames().calls.push_back ({ place, object->getConstant(), method->child, static_cast<int> (numArguments) });
}

Question::Question() : numNames (ScriptComplaint::isListening() ? getNames().uses.size() : 0)
{
}

Question::~Question()
{
    if (ScriptComplaint::isListening())
        getNames().uses.resize (juce::jmin (numNames, getNames().uses.size()));
}

void finish (RootObject& root)
{
    if (! ScriptComplaint::isListening())
        return;

    const auto found = std::exchange (getNames(), {});

    for (const auto& [place, name] : found.uses)
        if (root.getVariables().find (name) == nullptr && ! found.declared.contains (name.toString()))
            root.reportOnce (place, "Nothing is called '" + name + "'", true);

    // These would end the function with an error
    for (const auto& [place, object, function, numArguments] : found.calls)
    {
        const auto* api = ObjectKind (object.get()).getScriptingObject();

        if (api == nullptr)
            continue;

        if (const auto slot = api->findSlot (function); ! slot.exists())
            root.reportOnce (place, "function not found" + api->suggestMember (function));
        else if (numArguments != slot.numArguments)
            root.reportOnce (place, "argument amount mismatch: " + juce::String (numArguments) + ", Expected: " + juce::String (slot.numArguments));
    }
}

} // namespace orva::script::NameCheck
