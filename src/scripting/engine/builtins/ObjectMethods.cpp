#include "scripting/engine/builtins/BuiltinClass.h"
#include "scripting/engine/run/DeepValues.h"

namespace orva::script
{

namespace
{
    using Args = const juce::var::NativeFunctionArgs&;

    constexpr NativeMethod objectMethods[] =
    {
        { "dump",  [] (Args) { return juce::var::undefined(); } },
        { "clone", [] (Args a) { return cloneDeeply (a.thisObject); } }
    };

    constexpr NativeMethod jsonMethods[] =
    {
        { "stringify", [] (Args a) -> juce::var
        {
            const auto text = toJson (getArgument (a, 0));
            checkLength (text.getNumBytesAsUTF8());
            return text;
        } }
    };
}

BuiltinClass::Methods getObjectMethods() noexcept   { return objectMethods; }
BuiltinClass::Methods getJsonMethods() noexcept     { return jsonMethods; }

} // namespace orva::script
