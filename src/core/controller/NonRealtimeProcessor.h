#pragma once

namespace orva
{

/** A module that plays differently when the host renders offline: better, or without shortcuts for time. */
class NonRealtimeProcessor
{
public:
    virtual ~NonRealtimeProcessor() = default;

    /** Called with the audio lock held. */
    virtual void nonRealtimeModeChanged (bool isNonRealtime) = 0;

    /** Any thread: whether another one still prepares what is to be heard. */
    virtual bool isPreparing() const noexcept    { return false; }
};

} // namespace orva
