#pragma once

#include <functional>
#include <memory>
#include <optional>

namespace orva
{

/** Does work on files that may lie on a drive which has stopped answering: who waits for such a one is stuck until it answers again. So the work is
    done on another thread, and false means that it isn't done yet.

    It is waited for as long as the function says so, by default for a second, and not even that while earlier work is held up. Then the work
    is left alone, so it has to own all that it needs. */
bool workOnDisk (std::function<void()> work, const std::function<bool()>& mayWait = {});

/** The same for work with a result. */
template <typename Question, typename Answer = std::invoke_result_t<Question>>
std::optional<Answer> askDisk (Question question, const std::function<bool()>& mayWait = {})
{
    const auto answer = std::make_shared<std::optional<Answer>>();
    return workOnDisk ([answer, question] { *answer = question(); }, mayWait) ? std::move (*answer) : std::nullopt;
}

} // namespace orva
