#pragma once

namespace orva
{

/** Tells the controls of scripts which widgets they have. Once per process, before the first editor. */
void registerComponentWrappers();

} // namespace orva
