#pragma once

namespace orva::script
{

/** The kinds of thread that run one script at the same time.

    Arguments, locals and everything else that belongs to a run exists once for each lane, so that the lanes never meet
    there. Within a lane only one thread runs at a time: there is one audio thread and one message thread, and all others
    hold the script lock. */
enum class Lane { audio, message, background };

inline constexpr int numLanes = 3;

} // namespace orva::script
