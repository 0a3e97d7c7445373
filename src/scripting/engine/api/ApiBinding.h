#pragma once

#include <type_traits>
#include "base/variables/VarBits.h"

namespace orva
{

class ApiClass;

namespace script
{

/** Converts an argument to what a native function takes. */
template <typename Type>
decltype (auto) fromVar (const juce::var& value)
{
    using Plain = std::remove_cvref_t<Type>;

    if constexpr (std::is_same_v<Plain, juce::var>)                                     return (value);
    else if constexpr (std::is_same_v<Plain, juce::String>)                             return value.toString();
    else if constexpr (std::is_same_v<Plain, bool>)                                     return static_cast<bool> (value);
    else if constexpr (std::is_floating_point_v<Plain>)                                 return static_cast<Plain> (toDouble (value));
    else if constexpr (std::is_integral_v<Plain> && sizeof (Plain) == sizeof (int))     return static_cast<Plain> (toInt (value));
    else if constexpr (std::is_integral_v<Plain>)                                       return static_cast<Plain> (toInt64 (value));
    else static_assert (! sizeof (Plain), "Take a juce::var and convert it yourself");
}

template <typename Type>
juce::var toVar (Type&& value)
{
    using Plain = std::remove_cvref_t<Type>;

    if constexpr (std::is_same_v<Plain, float>)     return static_cast<double> (value);
    else                                            return juce::var (std::forward<Type> (value));
}

/** The plain function that an ApiClass stores for a member function. */
template <auto function, typename Class, typename Result, typename... Arguments>
struct ApiBinding
{
    template <typename>
    using Value = const juce::var&;

    static juce::var call (ApiClass& object, Value<Arguments>... values)
    {
        auto& self = static_cast<Class&> (object);

        if constexpr (std::is_void_v<Result>)
        {
            (self.*function) (fromVar<Arguments> (values)...);
            return juce::var::undefined();
        }
        else
        {
            return toVar ((self.*function) (fromVar<Arguments> (values)...));
        }
    }
};

template <auto function, typename Class, typename Result, typename... Arguments>
constexpr auto bind (Result (Class::*) (Arguments...))                  { return &ApiBinding<function, Class, Result, Arguments...>::call; }

template <auto function, typename Class, typename Result, typename... Arguments>
constexpr auto bind (Result (Class::*) (Arguments...) const)            { return &ApiBinding<function, Class, Result, Arguments...>::call; }

template <auto function, typename Class, typename Result, typename... Arguments>
constexpr auto bind (Result (Class::*) (Arguments...) noexcept)         { return &ApiBinding<function, Class, Result, Arguments...>::call; }

template <auto function, typename Class, typename Result, typename... Arguments>
constexpr auto bind (Result (Class::*) (Arguments...) const noexcept)   { return &ApiBinding<function, Class, Result, Arguments...>::call; }

} // namespace script

/** Makes what ApiClass::addFunction takes from a member function with up to five arguments. */
template <auto memberFunction>
inline constexpr auto api = script::bind<memberFunction> (memberFunction);

} // namespace orva
