#pragma once

namespace orva
{

/** A preset or project that is opened moves its macros, and with them whatever these are connected to. No person does that: so a button that
    only answers a press stays as it is, and a text field gets nothing typed. It might save a preset, or delete one. Each thread has its own. */
struct TurnOfState
{
    static inline thread_local bool isOpening = false;      // a state is restored here
    static inline thread_local bool isTurning = false;      // and one of its macros turns something
    static inline thread_local int state = 0;               // its number; also where something is loaded for it later
};

} // namespace orva
