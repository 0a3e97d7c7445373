#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <thread>

namespace orva
{

/** What happens when work on a drive takes longer than anybody waits. */
struct HeldUpWork
{
    std::function<void()> begins {};    ///< before nobody waits any more
    std::function<void()> ends {};      ///< when it is done after all, on the other thread
};

/** While one lives, all that its thread asks drives goes to one other thread, instead of starting one for each question: for those who ask about many
    files. */
class DiskThread
{
public:
    DiskThread() noexcept;
    ~DiskThread();

private:
    friend bool workOnDisk (std::function<void()>, const std::function<bool()>&, const HeldUpWork&);

    struct Worker;

    bool work (std::function<void()>, const std::function<bool()>& mayWait, const HeldUpWork&);

    std::shared_ptr<Worker> worker;     // none before the first question, and after one that is held up
    std::thread thread;
    DiskThread* const outer;
};

/** Does work on files that may lie on a drive which has stopped answering: who waits for such a one is stuck until it answers again. So the work is
    done on another thread, and false means that it isn't done yet. It is left alone then, so it has to own all that it needs. It may even go on while
    the process ends, when names such as those in XML can't be made any more: leave the parsing of a file to whoever asks. */
bool workOnDisk (std::function<void()> work, const std::function<bool()>& mayWait, const HeldUpWork& = {});

/** In milliseconds. While other work is held up, this one gets hardly any time: people would wait once for each file. */
std::function<bool()> waitForDisk (int longestWait, int longestWaitBehindOthers = 100);

/** Null without an answer. */
template <typename Question, typename Answer = std::invoke_result_t<Question>>
std::optional<Answer> askDisk (Question question, const std::function<bool()>& mayWait = waitForDisk (1000), const HeldUpWork& heldUp = {})
{
    const auto answer = std::make_shared<std::optional<Answer>>();
    return workOnDisk ([answer, question] { *answer = question(); }, mayWait, heldUp) ? std::move (*answer) : std::nullopt;
}

} // namespace orva
