#pragma once

#include <memory>

namespace orva
{

class FrontendProcessor;

/** A new instance of the product, restored from its embedded resources. Any thread but the audio thread. */
std::unique_ptr<FrontendProcessor> createFrontendProcessor();

} // namespace orva
