#pragma once

#include <type_traits>
#include "base/variables/VarBits.h"

namespace orva
{

class ApiClass;

namespace script
{

/** Tells whoever makes instruments of a text or an object where a number belongs, or of a text that is neither true nor false. Texts such
    as "60" are numbers. The value counts as juce::var converts it. */
[[gnu::cold]] void checkNumber (const juce::var&);
[[gnu::cold]] void checkBool (const juce::var&);
[[gnu::cold]] void tellOfRange (const juce::var& number, int lowest, int highest);

/** The same for a number beyond those that make sense. Arguments whose limits are known take `Within`. */
template <typename Number>
void checkRange (Number number, int lowest, int highest)
{
    constexpr auto rounding = std::is_floating_point_v<Number> ? static_cast<Number> (0.001) : Number();

    if (! (number >= lowest - rounding && number <= highest + rounding))
        tellOfRange (number, lowest, highest);
}

/** Numbers take the short way, the likelier kind first. */
template <typename Number>
Number toNumber (const juce::var& value)
{
    if (std::is_floating_point_v<Number> && isReal (value))
        return static_cast<Number> (bitsOf (value).real);

    if (isInt64 (value))
        return static_cast<Number> (bitsOf (value).int64);

    if (! isReal (value))
        checkNumber (value);

    if constexpr (std::is_floating_point_v<Number>)     return static_cast<Number> (static_cast<double> (value));
    else if constexpr (sizeof (Number) == sizeof (int)) return static_cast<Number> (toInt (value));
    else                                                return static_cast<Number> (static_cast<juce::int64> (value));
}

inline bool toBool (const juce::var& value)
{
    if (isString (value))
        checkBool (value);

    return static_cast<bool> (value);
}

/** An argument with limits. Whoever makes instruments is told of a number beyond them, which counts all the same:

        void setVelocity (Within<0, 127> newVelocity); */
template <int lowest, int highest, typename Number = int>
struct Within
{
    Within (Number n) noexcept : number (n) {}
    operator Number() const noexcept            { return number; }

    static Within fromScript (const juce::var& value)
    {
        const auto number = toNumber<Number> (value);
        checkRange (number, lowest, highest);
        return number;
    }

    Number number;
};

/** Converts an argument to what a native function takes. */
template <typename Type>
decltype (auto) fromVar (const juce::var& value)
{
    using Plain = std::remove_cvref_t<Type>;

    if constexpr (std::is_same_v<Plain, juce::var>)                                     return (value);
    else if constexpr (std::is_same_v<Plain, juce::String>)                             return value.toString();
    else if constexpr (std::is_same_v<Plain, bool>)                                     return toBool (value);
    else if constexpr (std::is_arithmetic_v<Plain>)                                     return toNumber<Plain> (value);
    else if constexpr (requires { Plain::fromScript (value); })                         return Plain::fromScript (value);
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

using script::Within;

/** Makes what ApiClass::addFunction takes from a member function with up to five arguments. */
template <auto memberFunction>
inline constexpr auto api = script::bind<memberFunction> (memberFunction);

} // namespace orva
