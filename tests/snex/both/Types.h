#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <type_traits>

/** Types with which texts of the signal language are C++ as well. */
namespace cplusplus
{

template <int limit>
struct wrap
{
    wrap (int v = 0) : value (v % limit) {}

    wrap& operator= (int v)
    {
        value = (limit & (limit - 1)) == 0 ? v & (limit - 1) : v % limit;
        return *this;
    }

    operator int() const    { return value; }

    int value;
};

/** Gives a loop a copy of each element, and writes it back, but not after "break". */
template <typename T>
struct Copies
{
    T& operator*()                              { return copy = *place; }
    void operator++()                           { *place++ = copy; }
    bool operator!= (const Copies& end) const   { return place != end.place; }

    T* place;
    T copy {};
};

struct float4;

/** Objects have no copies. */
template <typename T>
using Iterator = std::conditional_t<std::is_arithmetic_v<T> || std::is_same_v<T, float4>, Copies<T>, T*>;

template <typename T, int size>
struct span
{
    span() = default;

    /** One value fills all. */
    span (std::initializer_list<T> list)
    {
        for (int i = 0; i < size; ++i)
            values[i] = list.begin()[list.size() == 1 ? 0 : i];
    }

    Iterator<T> begin()             { return { values }; }
    Iterator<T> end()               { return { values + size }; }
    T& operator[] (int i)           { return values[i]; }

    template <int limit>
    T& operator[] (wrap<limit> i)   { return values[(limit & (limit - 1)) != 0 && i < 0 ? i + limit : i.value]; }

    span<float4, size / 4>& toSimd()    { return reinterpret_cast<span<float4, size / 4>&> (*this); }

    T values[size];
};

struct float4 : span<float, 4>
{
    float4() = default;
    float4 (float x) : span<float, 4> { x } {}
    float4 (float a, float b, float c, float d) : span<float, 4> { a, b, c, d } {}

    friend float4 operator+ (float4 a, float4 b)    { return { a[0] + b[0], a[1] + b[1], a[2] + b[2], a[3] + b[3] }; }
    friend float4 operator- (float4 a, float4 b)    { return { a[0] - b[0], a[1] - b[1], a[2] - b[2], a[3] - b[3] }; }
    friend float4 operator* (float4 a, float4 b)    { return { a[0] * b[0], a[1] * b[1], a[2] * b[2], a[3] * b[3] }; }

    float4& operator+= (float4 b)   { return *this = *this + b; }
    float4& operator-= (float4 b)   { return *this = *this - b; }
    float4& operator*= (float4 b)   { return *this = *this * b; }
};

template <typename T>
struct dyn
{
    template <int size>
    dyn (span<T, size>& viewed) : values (viewed.values), numValues (size) {}

    Iterator<T> begin()     { return { values }; }
    Iterator<T> end()       { return { values + numValues }; }

    T* values;
    int numValues;
};

struct block
{
    float* begin() const    { return samples; }
    float* end() const      { return samples + numSamples; }

    float* samples;
    int numSamples;
};

inline const struct
{
    template <typename T> T min (T a, T b) const                { return b < a ? b : a; }
    template <typename T> T max (T a, T b) const                { return b > a ? b : a; }
    template <typename T> T abs (T x) const                     { return x > -x ? x : -x; }
    template <typename T> T range (T x, T lower, T upper) const { return x < lower ? lower : upper < x ? upper : x; }
    template <typename T> T sin (T x) const                     { return std::sin (x); }
    template <typename T> T exp (T x) const                     { return std::exp (x); }
    template <typename T> T tanh (T x) const                    { return std::tanh (x); }
} Math;

} // namespace cplusplus
