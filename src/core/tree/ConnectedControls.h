#pragma once

namespace orva
{

class Processor;

/** The controls of scripted interfaces that turn a module. */
namespace ConnectedControls
{
    using Follow = void (*) (Processor& module, int attributeIndex);

    /** For the room of the scripts. */
    void setFollower (Follow) noexcept;

    /** A module has changed an attribute by itself: the controls that turn it take its new value, without their callbacks, and are saved
        with it. Any thread but the audio thread. */
    void follow (Processor& module, int attributeIndex);
}

} // namespace orva
