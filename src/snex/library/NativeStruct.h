#pragma once

#include "snex/codegen/AsmInlineData.h"
#include "snex/types/StructType.h"

namespace snex::jit
{

/** Makes a struct for programs whose memory is that of a native one, and whose functions are native. */
class NativeStruct
{
public:
    using InlineFunction = juce::Result (*) (AsmInlineData&);

    explicit NativeStruct (const juce::Identifier& name) : type (new StructType (NamespacedIdentifier (name))) {}

    /** It begins with 0. */
    template <typename T>
    void addMember (const juce::Identifier& name, size_t position)
    {
        type->addExternalMember (name, getTypeId<T>(), position, TypedValue (T (0)));
    }

    /** The native function gets the object first. Programs use the inliner's code instead, if there is one. */
    template <typename Object, typename Result, typename... Args>
    void addFunction (const juce::Identifier& name, Result (*native) (Object*, Args...), InlineFunction inliner = nullptr)
    {
        FunctionEntry function;
        function.id = type->id.getChildId (name);
        function.function = (void*) native;
        function.returnType = getTypeId<Result>();

        for (const auto argument : std::initializer_list<Types::TypeId> { getTypeId<Args>()... })
            function.args.push_back (function.makeUnnamedArgument ((int) function.args.size() + 1, argument));

        if (inliner != nullptr)
            function.inliner = new Inliner (function.id, [inliner] (InlineData& d) { return inliner (static_cast<AsmInlineData&> (d)); }, {});

        type->addExternalFunction (std::move (function));
    }

    ComplexType::Ptr get() const        { return type.get(); }

    template <typename T>
    static constexpr Types::TypeId getTypeId() noexcept
    {
        return std::is_same_v<T, int> ? Types::Integer : std::is_same_v<T, float> ? Types::Float : std::is_same_v<T, double> ? Types::Double : Types::Void;
    }

    template <typename T>
    static constexpr ValueKind getKind() noexcept
    {
        return std::is_same_v<T, int> ? ValueKind::Integer : std::is_same_v<T, float> ? ValueKind::Float : ValueKind::Double;
    }

private:
    const juce::ReferenceCountedObjectPtr<StructType> type;
};

} // namespace snex::jit
