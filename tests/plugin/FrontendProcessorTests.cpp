#include <doctest/doctest.h>
#include "plugin/FrontendProcessor.h"

TEST_CASE ("the plug-in offers two stereo outputs and no input")
{
    orva::FrontendProcessor processor;

    CHECK (processor.getBusCount (true) == 0);
    REQUIRE (processor.getBusCount (false) == 2);
    CHECK (processor.getBus (false, 0)->getName() == "Channel 1+2");
    CHECK (processor.getBus (false, 1)->getName() == "Channel 3+4");
}
