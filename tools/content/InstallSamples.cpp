/*  install_samples FOLDER

    Lets the plug-in find its samples in this folder. */

#include "core/pools/FrontendHandler.h"

#include <iostream>

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << "install_samples FOLDER\n";
        return 2;
    }

    orva::FrontendHandler::writeSampleFolderLink (juce::File::getCurrentWorkingDirectory().getChildFile (argv[1]));
    return 0;
}
