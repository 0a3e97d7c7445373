#pragma once

namespace orva
{

/** Makes the modules of this room available to the module tree. Call it once, before the first instance. */
void registerModules();

} // namespace orva
