#pragma once

#include <memory>

namespace orva
{

/** For work that is asked for again and again, such as the ticks of a timer: one that takes longer than the time between two of them
    must not pile up. For one thread. */
class RepeatedTask
{
public:
    using Token = std::shared_ptr<const void>;

    /** The next task keeps the token for as long as it waits or runs. Null: the last one still does. */
    Token begin()
    {
        if (! last.expired())
            return nullptr;

        const Token token = std::make_shared<const char>();
        last = token;
        return token;
    }

private:
    std::weak_ptr<const void> last;
};

} // namespace orva
