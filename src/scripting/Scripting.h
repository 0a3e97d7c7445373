#pragma once

namespace orva
{

/** Makes the script modules of this room available to the module tree, and the controls to their interfaces. Call it once, before
    the first instance. */
void registerScripting();

} // namespace orva
