#pragma once

namespace scriptnode
{

/** Gives script modules their signal graphs. Call it once, before the first instance. */
void registerNodes();

} // namespace scriptnode
