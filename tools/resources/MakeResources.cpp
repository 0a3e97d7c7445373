/*  make_resources INSTRUMENT_FOLDER TARGET_FOLDER [MAPS_FOLDER]

    Turns the readable files of an instrument into the resources that the plug-in carries:

        product.json                name, maker, version, codes         product.json, PluginNames.h, name
        preset.xml                  the module tree                     preset.frame
        scripts/NAME.js             what interface scripts include      externalFiles.frame
        fonts/NAME.ttf              TTF and OTF                         externalFiles.frame
        help/                       pages and their pictures            externalFiles.frame
        presets/                    the factory user presets            userPresets.frame
        images/                     PNG and JPEG                        images.pool
        audio/                      WAV, AIFF and FLAC                  audioFiles.pool
                                    banks of wavetables (.owt)          externalFiles.frame
        maps/NAME.xml               sample maps (or in MAPS_FOLDER)     sampleMaps.pool
        midi/NAME.mid                                                   midiFiles.pool

    What preset.xml leaves out is as in a new module. Mistakes are told with file and line (InstrumentCheck.cpp). Everything is read back before it is written. What is empty or doesn't come back the same ends the build.
*/

#include <iostream>
#include "base/ProductInfo.h"
#include "tools/resources/InstrumentFiles.h"
#include "tools/resources/TemporaryFolder.h"

/** What JUCE's wrapper tells hosts of the plug-in, which is only compiled when that changes, and the name of its files. */
static void writePluginNames (const orva::ProductInfo& product, const juce::File& folder)
{
    const auto quote = [] (const juce::String& text) { return "\"" + juce::CppTokeniserFunctions::addEscapeChars (text) + "\""; };
    const auto getNumber = [] (const juce::String& code) { return juce::String (juce::ByteOrder::bigEndianInt (code.toRawUTF8())); };
    juce::String header;

    for (const auto& [name, value] : std::initializer_list<std::pair<const char*, juce::String>> {
             { "Name", quote (product.name) }, { "Manufacturer", quote (product.maker) }, { "VersionString", quote (product.version) },
             { "Vst3Category", quote ("Instrument|" + product.category) }, { "PluginCode", getNumber (product.pluginCode) },
             { "ManufacturerCode", getNumber (product.makerCode) } })
        header << "#undef JucePlugin_" << name << "\n#define JucePlugin_" << name << " " << value << "\n";

    for (const auto& [file, text] : { std::pair (folder.getChildFile ("PluginNames.h"), header), std::pair (folder.getChildFile ("name"), product.name) })
        if (file.loadFileAsString() != text && ! file.replaceWithText (text))
            throw std::runtime_error ((file.getFullPathName() + " can't be written").toStdString());
}

int main (int argc, char** argv)
try
{
    if (argc < 3 || argc > 4)
        throw std::runtime_error ("usage: make_resources INSTRUMENT_FOLDER TARGET_FOLDER [MAPS_FOLDER]");

    const juce::ScopedJuceInitialiser_GUI juce;
    const TemporaryFolder home;
    home.useAsHome();

    const auto getFolder = [&] (int index) { return juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (argv[index])); };
    const auto instrument = getFolder (1), target = getFolder (2);
    orva::PackedFiles nothing;
    orva::makeResources (instrument, orva::readInstrumentTexts (instrument), target, argc == 4 ? getFolder (3) : instrument.getChildFile ("maps"), nothing);
    writePluginNames (orva::ProductInfo::fromJson (target.getChildFile ("product.json").loadFileAsString()), target);
    return 0;
}
catch (const std::exception& error)
{
    std::cerr << "make_resources: " << error.what() << "\n";
    return 1;
}
