/*  make_resources INSTRUMENT_FOLDER TARGET_FOLDER [MAPS_FOLDER]

    Turns the readable files of an instrument into the resources that the plug-in carries:

        product.json                name, maker, version, codes         product.json
        preset.xml                  the module tree                     preset.frame
        scripts/NAME.js             what interface scripts include      externalFiles.frame
        fonts/NAME.ttf              TTF and OTF                         externalFiles.frame
        help/                       pages and their pictures            externalFiles.frame
        presets/BANK/NAME.preset    the factory user presets            userPresets.frame
        images/                     PNG and JPEG                        images.pool
        audio/                      WAV, AIFF and FLAC                  audioFiles.pool
                                    banks of wavetables (.owt)          externalFiles.frame
        maps/NAME.xml               sample maps (or in MAPS_FOLDER)     sampleMaps.pool
        midi/NAME.mid                                                   midiFiles.pool

    What preset.xml leaves out is as in a new module. Mistakes are told with file and line (InstrumentCheck.cpp). Everything is read back before it is written. What is empty or doesn't come back the same ends the build.
*/

#include <iostream>
#include "tools/resources/InstrumentFiles.h"
#include "tools/resources/TemporaryFolder.h"

int main (int argc, char** argv)
try
{
    if (argc < 3 || argc > 4)
        throw std::runtime_error ("usage: make_resources INSTRUMENT_FOLDER TARGET_FOLDER [MAPS_FOLDER]");

    const juce::ScopedJuceInitialiser_GUI juce;
    const TemporaryFolder home;
    home.useAsHome();

    const auto getFolder = [&] (int index) { return juce::File::getCurrentWorkingDirectory().getChildFile (argv[index]); };
    const auto instrument = getFolder (1);
    orva::PackedFiles nothing;
    orva::makeResources (instrument, orva::readInstrumentTexts (instrument), getFolder (2), argc == 4 ? getFolder (3) : instrument.getChildFile ("maps"), nothing);
    return 0;
}
catch (const std::exception& error)
{
    std::cerr << "make_resources: " << error.what() << "\n";
    return 1;
}
