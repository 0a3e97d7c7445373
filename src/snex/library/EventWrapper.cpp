#include "snex/library/EventWrapper.h"

#include "snex/library/NativeStruct.h"

namespace snex
{

using namespace jit;

namespace
{

template <size_t byte>
juce::Result inlineGetter (AsmInlineData& data)
{
    auto memory = data.object.cloneAdjusted ((int64_t) byte);
    memory.setSize (1);

    const auto value = data.gen.cc.newGpd();
    data.gen.cc.movsx (value, memory);
    data.target = { value, true };
    return juce::Result::ok();
}

template <size_t byte>
juce::Result inlineSetter (AsmInlineData& data)
{
    const auto value = data.gen.toRegister (data.args[0], ValueKind::Integer).as<CodeBuilder::Gp>();
    data.gen.cc.mov (data.object.cloneAdjusted ((int64_t) byte), value.r8());
    return juce::Result::ok();
}

} // namespace

ComplexType::Ptr EventWrapper::createComplexType (const juce::Identifier& name)
{
    constexpr auto channelByte = offsetof (EventWrapper, channel), numberByte = offsetof (EventWrapper, number), velocityByte = offsetof (EventWrapper, velocity);
    NativeStruct event (name);

    for (int i = 0; i < 4; ++i)
        event.addMember<int> ("dword" + juce::String (i + 1), (size_t) i * 4);

    event.addFunction<EventWrapper> ("getNoteNumber", +[] (EventWrapper* e) { return (int) e->number; }, inlineGetter<numberByte>);
    event.addFunction<EventWrapper> ("getVelocity", +[] (EventWrapper* e) { return (int) e->velocity; }, inlineGetter<velocityByte>);
    event.addFunction<EventWrapper> ("getChannel", +[] (EventWrapper* e) { return (int) e->channel; }, inlineGetter<channelByte>);
    event.addFunction<EventWrapper> ("setChannel", +[] (EventWrapper* e, int c) { e->channel = (juce::uint8) c; }, inlineSetter<channelByte>);
    event.addFunction<EventWrapper> ("setVelocity", +[] (EventWrapper* e, int v) { e->velocity = (juce::uint8) v; }, inlineSetter<velocityByte>);
    event.addFunction<EventWrapper> ("setNoteNumber", +[] (EventWrapper* e, int n) { e->number = juce::jmin ((juce::uint8) n, (juce::uint8) 127); }, inlineSetter<numberByte>);

    return event.get();
}

} // namespace snex
