#pragma once

#include "tools/host/Plugin.h"
#include "tools/host/Renderer.h"

namespace host
{

/*  One function for each command. They end the program with a message (ConsoleApplication::fail) when something is wrong
    with the plug-in, and read their options with the functions below. */
using Arguments = juce::ArgumentList;

void printInfo (Plugin&, const Arguments&);
void renderToFile (Plugin&, const Arguments&);
void checkLoudness (Plugin&, const Arguments&);
void checkState (Plugin&, const Arguments&);
void checkInstances (Plugin&, const Arguments&);
void playRandomly (Plugin&, const Arguments&);
void checkRestarts (Plugin&, const Arguments&);
void checkBlocks (Plugin&, const Arguments&);
void takePicture (Plugin&, const Arguments&);
void openWindow (Plugin&, const Arguments&);
void checkEdits (Plugin&, const Arguments&);
void openAndCloseWindows (Plugin&, const Arguments&);

/** Ends the program with a message where there is none. */
void requireDisplay();

double getNumber (const Arguments&, const char* option, double valueWithout);

/** The first argument that is a file with such an ending, or an invalid file. */
juce::File findFile (const Arguments&, const char* ending);

Song getSong (const Arguments&);
RenderSettings getRenderSettings (const Arguments&);

} // namespace host
