#pragma once

#include <exception>

namespace orva
{

/** Does one piece of a thread's work. What it throws, mostly since memory has run out, ends only this piece: the thread lives on for the
    next one. False when that has happened. */
template <typename Function>
bool runGuarded (Function&& work)
{
    try
    {
        work();
        return true;
    }
    catch (const std::exception&)
    {
        return false;
    }
}

} // namespace orva
