#include "snex/library/Ramp.h"

#include "snex/library/NativeStruct.h"

namespace snex
{

using namespace jit;

template <typename T>
void _ramp<T>::reset() noexcept
{
    stepsToDo = 0;
    value = targetValue;
    delta = 0;
}

template <typename T>
void _ramp<T>::set (T newTarget) noexcept
{
    targetValue = newTarget;
    stepsToDo = numSteps;

    if (numSteps == 0)
        value = newTarget;
    else
        delta = (newTarget - value) * stepDivider;
}

template <typename T>
T _ramp<T>::advance() noexcept
{
    const auto before = value;

    if (stepsToDo > 0)
    {
        value += delta;
        --stepsToDo;
    }

    return before;
}

template <typename T>
void _ramp<T>::prepare (double first, double second) noexcept
{
    numSteps = TypedValue (1000.0 / first * second).toInt();

    if (numSteps > 0)
        stepDivider = T (1) / (T) numSteps;
}

//==============================================================================
namespace
{

using Mem = CodeBuilder::Mem;

/** The same as set(). */
template <typename T>
juce::Result inlineSet (AsmInlineData& data)
{
    constexpr auto kind = NativeStruct::getKind<T>();
    auto& gen = data.gen;
    const auto member = [&] (size_t offset) { return data.object.cloneAdjusted ((int64_t) offset); };
    const auto otherwise = gen.cc.newLabel(), end = gen.cc.newLabel();

    gen.comment ("Inlined sfloat::set");
    const auto numSteps = gen.toOwnRegister ({ member (offsetof (_ramp<T>, numSteps)) }, ValueKind::Integer).template as<CodeBuilder::Gp>();
    gen.store (member (offsetof (_ramp<T>, targetValue)), data.args[0], kind);
    gen.store (member (offsetof (_ramp<T>, stepsToDo)), { numSteps }, ValueKind::Integer);
    gen.cc.test (numSteps, numSteps);
    gen.cc.jz (otherwise);

    const auto delta = gen.newRegister (kind);
    gen.move (delta, data.args[0], kind);
    gen.calculate (Token::minus, delta, { member (offsetof (_ramp<T>, value)) }, kind);
    gen.calculate (Token::times, delta, { member (offsetof (_ramp<T>, stepDivider)) }, kind);
    gen.store (member (offsetof (_ramp<T>, delta)), { delta }, kind);
    gen.cc.jmp (end);

    gen.cc.bind (otherwise);
    gen.store (member (offsetof (_ramp<T>, value)), data.args[0], kind);
    gen.cc.bind (end);
    return juce::Result::ok();
}

template <typename T>
juce::Result inlineGet (AsmInlineData& data)
{
    constexpr auto kind = NativeStruct::getKind<T>();
    data.gen.comment ("inline get()");
    data.target = { data.gen.toOwnRegister ({ data.object.cloneAdjusted ((int64_t) offsetof (_ramp<T>, value)) }, kind), true };
    return juce::Result::ok();
}

template <typename T>
juce::Result inlineAdvance (AsmInlineData& data)
{
    constexpr auto kind = NativeStruct::getKind<T>();
    auto& gen = data.gen;
    const auto member = [&] (size_t offset) { return data.object.cloneAdjusted ((int64_t) offset); };
    const auto end = gen.cc.newLabel();

    gen.comment ("inline advance()");
    const auto before = gen.toOwnRegister ({ member (offsetof (_ramp<T>, value)) }, kind);
    const auto stepsToDo = gen.toOwnRegister ({ member (offsetof (_ramp<T>, stepsToDo)) }, ValueKind::Integer).template as<CodeBuilder::Gp>();
    gen.cc.cmp (stepsToDo, 0);
    gen.cc.jle (end);

    const auto after = gen.newRegister (kind);
    gen.move (after, { before }, kind);
    gen.calculate (Token::plus, after, { member (offsetof (_ramp<T>, delta)) }, kind);
    gen.store (member (offsetof (_ramp<T>, value)), { after }, kind);
    gen.cc.dec (stepsToDo);
    gen.store (member (offsetof (_ramp<T>, stepsToDo)), { stepsToDo }, ValueKind::Integer);

    gen.cc.bind (end);
    data.target = { before, true };
    return juce::Result::ok();
}

} // namespace

template <typename T>
ComplexType::Ptr _ramp<T>::createComplexType (const juce::Identifier& name)
{
    using Ramp = _ramp<T>;
    NativeStruct type (name);

    type.addMember<T> ("value", offsetof (Ramp, value));
    type.addMember<T> ("targetValue", offsetof (Ramp, targetValue));
    type.addMember<T> ("delta", offsetof (Ramp, delta));
    type.addMember<T> ("stepDivider", offsetof (Ramp, stepDivider));
    type.addMember<int> ("numSteps", offsetof (Ramp, numSteps));
    type.addMember<int> ("stepsToDo", offsetof (Ramp, stepsToDo));

    type.addFunction<Ramp> ("reset", +[] (Ramp* r) { r->reset(); });
    type.addFunction<Ramp> ("set", +[] (Ramp* r, T x) { r->set (x); }, inlineSet<T>);
    type.addFunction<Ramp> ("advance", +[] (Ramp* r) { return r->advance(); }, inlineAdvance<T>);
    type.addFunction<Ramp> ("get", +[] (Ramp* r) { return r->get(); }, inlineGet<T>);
    type.addFunction<Ramp> ("prepare", +[] (Ramp* r, double a, double b) { r->prepare (a, b); });

    return type.get();
}

template struct _ramp<float>;
template struct _ramp<double>;

} // namespace snex
