/*
 * Opens the plug-in's editor in a window, either to be used by hand or to be saved as a picture.
 * Both commands need a display and create an instance, a player and a window in this order, so
 * that the window goes first and the instance last when they end. The message loop has to run in
 * between, since the editor is drawn and reacts through it.
 */
#include "tools/host/LivePlayer.h"
#include "tools/host/PluginWindow.h"
#include "tools/host/commands/Commands.h"

#include <iostream>

namespace host
{

void requireDisplay()
{
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        juce::ConsoleApplication::fail ("There is no display. Without a screen, run it under xvfb-run.");
}

namespace
{
// True when all pixels have the colour of the first one.
bool isBlank (const juce::Image& picture)
{
    const auto first = picture.getPixelAt (0, 0);

    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            if (picture.getPixelAt (x, y) != first)
                return false;

    return true;
}
}

void openWindow (Plugin& plugin, const Arguments& arguments)
{
    requireDisplay();

    const auto instance = plugin.create();
    LivePlayer player (*instance);
    PluginWindow window (*instance, player.keyboard, player.describe());
    std::cout << player.describe() << std::endl;

    // Without the option the loop runs until something asks it to stop.
    if (arguments.containsOption ("--seconds"))
        juce::MessageManager::getInstance()->runDispatchLoopUntil (static_cast<int> (1000.0 * getNumber (arguments, "--seconds", 1.0)));
    else
        juce::MessageManager::getInstance()->runDispatchLoop();
}

void takePicture (Plugin& plugin, const Arguments& arguments)
{
    requireDisplay();
    const auto file = findFile (arguments, ".png");

    if (file == juce::File())
        juce::ConsoleApplication::fail ("Which .png file shall it write?");

    const auto instance = plugin.create();
    LivePlayer player (*instance);
    PluginWindow window (*instance, player.keyboard, player.describe());
    // Gives the editor time to lay itself out and draw before its picture is taken.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (static_cast<int> (1000.0 * getNumber (arguments, "--seconds", 1.5)));

    const auto picture = window.takePictureOfEditor();

    if (picture.isNull())
        juce::ConsoleApplication::fail ("The editor has no size");

    // FileOutputStream appends to a file that exists, so an older picture has to go first.
    file.deleteFile();
    juce::FileOutputStream stream (file);

    if (! stream.openedOk() || ! juce::PNGImageFormat().writeImageToStream (picture, stream))
        juce::ConsoleApplication::fail ("Could not write " + file.getFullPathName());

    std::cout << "The editor is " << picture.getWidth() << " x " << picture.getHeight() << " pixels\n";

    // Comes after writing, so that the blank picture can still be looked at.
    if (isBlank (picture))
        juce::ConsoleApplication::fail ("The editor shows nothing");
}

} // namespace host
