#include "snex/library/MathFunctions.h"

#include <cmath>

namespace snex::jit
{

namespace
{

template <typename T> constexpr Types::TypeId getTypeId() noexcept;
template <> constexpr Types::TypeId getTypeId<int>() noexcept       { return Types::Integer; }
template <> constexpr Types::TypeId getTypeId<float>() noexcept     { return Types::Float; }
template <> constexpr Types::TypeId getTypeId<double>() noexcept    { return Types::Double; }

/** What the C library doesn't have, or has otherwise. */
template <typename T>
struct Functions
{
    static T sqr (T x)                          { return x * x; }
    static T round (T x)                        { return std::round ((float) x); }
    static T db2gain (T x)                      { return x > T (-100) ? std::pow (T (10), T (0.05) * x) : T (0); }
    static T map (T x, T lower, T upper)        { return x * (upper - lower) + lower; }
    static T sign (T x)                         { return x > T (0) ? T (1) : T (-1); }
    static T abs (T x)                          { return x * sign (x); }
    static T range (T x, T lower, T upper)      { return x < lower ? lower : upper < x ? upper : x; }
    static T min (T a, T b)                     { return b < a ? b : a; }
    static T max (T a, T b)                     { return b > a ? b : a; }

    static T gain2db (T x)
    {
        const auto decibels = x > T (0) ? std::log10 (x) * T (20) : T (-100);
        return decibels > T (-100) ? decibels : T (-100);
    }
};

float random()          { return juce::Random::getSystemRandom().nextFloat(); }
double randomDouble()   { return juce::Random::getSystemRandom().nextDouble(); }

} // namespace

MathFunctions& MathFunctions::getInstance()
{
    static const juce::ReferenceCountedObjectPtr<MathFunctions> instance (new MathFunctions());
    return *instance;
}

template <typename Number, typename... Args>
void MathFunctions::add (const juce::Identifier& name, Number (*native) (Args...), const juce::String& help, const juce::StringArray& argumentNames)
{
    auto function = std::make_unique<FunctionEntry>();
    function->id = NamespacedIdentifier (name);
    function->function = (void*) native;
    function->returnType = getTypeId<Number>();

    for (int i = 0; i < (int) sizeof... (Args); ++i)
        function->args.push_back (function->makeUnnamedArgument (i, getTypeId<Number>()));

    function->setDescription (help, argumentNames);
    addFunction (std::move (function));
}

template <typename T>
void MathFunctions::addFunctions (const juce::String& typeName)
{
    using F = Functions<T>;
    using One = T (*) (T);
    using Two = T (*) (T, T);

    static constexpr std::pair<const char*, One> simple[] =
    {
        { "sin", std::sin },        { "asin", std::asin },      { "cos", std::cos },        { "acos", std::acos },
        { "sinh", std::sinh },      { "cosh", std::cosh },      { "tan", std::tan },        { "tanh", std::tanh },
        { "atan", std::atan },      { "atanh", std::atanh },    { "log", std::log },        { "log10", std::log10 },
        { "exp", std::exp },        { "sqr", F::sqr },          { "sqrt", std::sqrt },      { "ceil", std::ceil },
        { "floor", std::floor },    { "round", F::round }
    };

    for (const auto& [name, native] : simple)
        add (name, native, "Calculates the " + typeName + " " + name + " value", { "input" });

    add ("pow", (Two) std::pow, "Calculates the power", { "base", "exponent" });
    add ("fmod", (Two) std::fmod, "Wraps the input around the limit", { "input", "limit" });
    add ("db2gain", F::db2gain, "Converts a decibel value to a [0...1] gain value", { "decibelInput" });
    add ("gain2db", F::gain2db, "Converts a [0...1] gain value to a decibel value", { "gainInput" });
    add ("map", F::map, "Maps a [0...1] input value to the given range", { "input", "lowerLimit", "upperLimit" });
    add ("sign", F::sign, "returns the sign (-1 or 1) of the input", { "input" });
    add ("abs", F::abs, "returns the absolute (positive) value of the input", { "input" });
    add ("range", F::range, "limits the input to the given range", { "input", "lowerlimit", "upperlimit" });
    add ("min", F::min, "returns the smaller value", { "firstValue", "secondValue" });
    add ("max", F::max, "returns the bigger value", { "firstValue", "secondValue" });
}

MathFunctions::MathFunctions() : FunctionClass (NamespacedIdentifier ("Math"))
{
    addConstant ("PI", TypedValue (3.141592653589793));
    addConstant ("E", TypedValue (2.718281828459045));
    addConstant ("SQRT2", TypedValue (1.4142135623730951));
    addConstant ("FORTYTWO", TypedValue (42.0));

    add ("min", Functions<int>::min, "Calculates the int smaller value", { "input" });
    add ("max", Functions<int>::max, "Calculates the int bigger value", { "input" });

    addFunctions<double> ("double");
    add ("randomDouble", randomDouble, "returns a 64bit floating point random value", {});

    addFunctions<float> ("float");
    add ("random", random, "returns a 32bit floating point random value", {});
}

} // namespace snex::jit
