#pragma once

namespace orva
{

/** A sampler streams from thousands of files at once: lets this process open 200,000, or as many as the system allows.
    Never lowers a limit. */
void raiseOpenFileLimit() noexcept;

} // namespace orva
