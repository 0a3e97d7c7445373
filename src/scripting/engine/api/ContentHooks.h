#pragma once

namespace orva
{

/** The script interface as the engine sees it, under the root variable "Content". */
class ContentHooks
{
public:
    virtual ~ContentHooks() = default;

    /** Components drop their script functions and cancel pending control callbacks: the engine is about to be deleted. */
    virtual void releaseScriptCallbacks() = 0;
};

} // namespace orva
