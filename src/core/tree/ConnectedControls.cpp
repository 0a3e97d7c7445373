#include "core/tree/ConnectedControls.h"

#include <atomic>

namespace orva
{

static std::atomic<ConnectedControls::Follow> follower { nullptr };

void ConnectedControls::setFollower (Follow newFollower) noexcept     { follower = newFollower; }

void ConnectedControls::follow (Processor& module, int attributeIndex)
{
    if (const auto tell = follower.load())
        tell (module, attributeIndex);
}

} // namespace orva
