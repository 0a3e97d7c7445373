#include "scripting/engine/builtins/MathClass.h"

#include <atomic>
#include <cmath>

namespace orva::script
{

namespace
{
    using V = const juce::var&;

    /** A 32-bit value when it fits, as API functions return it. */
    juce::var integer (juce::int64 value)
    {
        const auto narrow = static_cast<int> (value);
        return narrow == value ? juce::var (narrow) : juce::var (value);
    }

    juce::int64 absolute (juce::int64 n) noexcept       { return n < 0 ? static_cast<juce::int64> (0 - static_cast<std::uint64_t> (n)) : n; }
    double sign (double d) noexcept                     { return d > 0.0 ? 1.0 : d < 0.0 ? -1.0 : 0.0; }

    /** Draws 32 random bits. All engines and threads share the generator. */
    std::uint32_t draw() noexcept
    {
        constexpr auto mask = (std::uint64_t (1) << 48) - 1;

        static std::atomic<std::uint64_t> state { static_cast<std::uint64_t> (juce::Random().nextInt64()) & mask };

        auto old = state.load (std::memory_order_relaxed);
        std::uint64_t next;

        do
            next = (old * 25214903917u + 11) & mask;
        while (! state.compare_exchange_weak (old, next, std::memory_order_relaxed));

        return static_cast<std::uint32_t> (next >> 16);
    }

    juce::var randomInteger (V lower, V upper)
    {
        const juce::int64 low = toInt (lower), span = juce::jmax (low, static_cast<juce::int64> (toInt (upper))) - low;
        return static_cast<int> (low + static_cast<juce::int64> ((static_cast<std::uint64_t> (draw()) * static_cast<std::uint64_t> (span)) >> 32));
    }

    juce::var range (V value, V lower, V upper)
    {
        if (isInteger (value))
        {
            const auto n = toInt64 (value), low = toInt64 (lower), high = toInt64 (upper);
            return integer (n < low ? low : high < n ? high : n);
        }

        const auto d = toDouble (value), low = toDouble (lower), high = toDouble (upper);
        return d < low ? low : high < d ? high : d;
    }

    template <double (*function) (double)>
    juce::var apply (ApiClass&, V value)        { return function (toDouble (value)); }
}

MathClass::MathClass() : ApiClass (8)
{
    addConstant ("PI", juce::MathConstants<double>::pi);
    addConstant ("E", std::exp (1.0));
    addConstant ("SQRT2", std::sqrt (2.0));
    addConstant ("SQRT1_2", std::sqrt (0.5));
    addConstant ("LN2", std::log (2.0));
    addConstant ("LN10", std::log (10.0));
    addConstant ("LOG2E", std::log2 (std::exp (1.0)));
    addConstant ("LOG10E", std::log10 (std::exp (1.0)));

    const auto add = [this] (const char* name, auto function)   { addFunction (name, +function); };

    add ("abs", [] (ApiClass&, V v)         { return isInteger (v) ? integer (absolute (toInt64 (v))) : juce::var (std::abs (toDouble (v))); });
    add ("round", [] (ApiClass&, V v)       { return isInteger (v) ? integer (toInt64 (v)) : juce::var (juce::roundToInt (toDouble (v))); });
    add ("random", [] (ApiClass&)           { return juce::var (draw() / 4294967296.0); });
    add ("randInt", [] (ApiClass&, V low, V high)   { return randomInteger (low, high); });

    add ("min", [] (ApiClass&, V a, V b)
    {
        return isInteger (a) && isInteger (b) ? integer (juce::jmin (toInt64 (a), toInt64 (b))) : juce::var (juce::jmin (toDouble (a), toDouble (b)));
    });

    add ("max", [] (ApiClass&, V a, V b)
    {
        return isInteger (a) && isInteger (b) ? integer (juce::jmax (toInt64 (a), toInt64 (b))) : juce::var (juce::jmax (toDouble (a), toDouble (b)));
    });

    add ("range", [] (ApiClass&, V v, V low, V high)    { return range (v, low, high); });
    add ("sign", [] (ApiClass&, V v)        { return isInteger (v) ? juce::var (static_cast<int> (sign (toDouble (v)))) : juce::var (sign (toDouble (v))); });
    add ("toDegrees", [] (ApiClass&, V v)   { return juce::var (toDouble (v) * 57.29577951308232); });
    add ("toRadians", [] (ApiClass&, V v)   { return juce::var (toDouble (v) * 0.017453292519943295); });

    addFunction ("sin", apply<std::sin>);
    addFunction ("asin", apply<std::asin>);
    addFunction ("sinh", apply<std::sinh>);
    addFunction ("asinh", apply<std::asinh>);
    addFunction ("cos", apply<std::cos>);
    addFunction ("acos", apply<std::acos>);
    addFunction ("cosh", apply<std::cosh>);
    addFunction ("acosh", apply<std::acosh>);
    addFunction ("tan", apply<std::tan>);
    addFunction ("atan", apply<std::atan>);
    addFunction ("tanh", apply<std::tanh>);
    addFunction ("atanh", apply<std::atanh>);
    addFunction ("log", apply<std::log>);
    addFunction ("log10", apply<std::log10>);
    addFunction ("exp", apply<std::exp>);

    add ("pow", [] (ApiClass&, V base, V exponent)  { return juce::var (std::pow (toDouble (base), toDouble (exponent))); });
    add ("sqr", [] (ApiClass&, V v)                 { return juce::var (toDouble (v) * toDouble (v)); });

    addFunction ("sqrt", apply<std::sqrt>);
    addFunction ("ceil", apply<std::ceil>);
    addFunction ("floor", apply<std::floor>);
}

} // namespace orva::script
