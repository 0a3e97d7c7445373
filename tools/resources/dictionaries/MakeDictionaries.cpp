/*  make_dictionaries CORPUS_FOLDER TARGET_FOLDER

    Trains the compression dictionaries in src/assets/dictionaries. That was done once: a new dictionary with the same id
    makes everything unreadable that was compressed with the old one. For a new one, take a new id.
*/

#include "Corpus.h"

#include <zdict.h>

#include <iostream>

namespace orva
{

struct DictionaryInfo
{
    const char* fileName;
    Corpus::Samples (Corpus::*createSamples)();
    size_t size;
    unsigned id;
};

constexpr DictionaryInfo dictionaries[]
{
    { "preset.dict",     &Corpus::createModules,     14225,  1205948338 },
    { "script.dict",     &Corpus::createScripts,     70059,  840207336 },
    { "userpreset.dict", &Corpus::createUserPresets, 112642, 2135963394 },
    { "samplemap.dict",  &Corpus::createSampleMaps,  112642, 454491025 }
};

static size_t orThrow (size_t result)
{
    if (ZDICT_isError (result))
        throw std::runtime_error (ZDICT_getErrorName (result));

    return result;
}

/** The trainer gives less than it is asked for, so samples fill the dictionary up to its exact size. They go to the front:
    what stands last is cheapest to refer to.
*/
static juce::MemoryBlock train (const Corpus::Samples& samples, size_t size, unsigned id)
{
    juce::MemoryBlock joined;
    std::vector<size_t> sizes;

    for (const auto& sample : samples)
    {
        joined.append (sample.getData(), sample.getSize());
        sizes.push_back (sample.getSize());
    }

    juce::MemoryBlock trained (size);
    trained.setSize (orThrow (ZDICT_trainFromBuffer (trained.getData(), size, joined.getData(), sizes.data(), (unsigned) sizes.size())));
    trained.removeSection (0, orThrow (ZDICT_getDictHeaderSize (trained.getData(), trained.getSize())));

    if (joined.getSize() + trained.getSize() < size)
        throw std::runtime_error ("The corpus is too small");

    juce::MemoryBlock content (joined.getData(), size - trained.getSize());
    content.append (trained.getData(), trained.getSize());

    juce::MemoryBlock dictionary (size);
    ZDICT_params_t parameters {};
    parameters.compressionLevel = 19;
    parameters.dictID = id;

    dictionary.setSize (orThrow (ZDICT_finalizeDictionary (dictionary.getData(), size, content.getData(), content.getSize(),
                                                           joined.getData(), sizes.data(), (unsigned) sizes.size(), parameters)));
    return dictionary;
}

} // namespace orva

int main (int argc, char** argv)
try
{
    if (argc != 3)
        throw std::runtime_error ("usage: make_dictionaries CORPUS_FOLDER TARGET_FOLDER");

    const auto workingFolder = juce::File::getCurrentWorkingDirectory();
    orva::Corpus corpus (workingFolder.getChildFile (argv[1]));
    const auto target = workingFolder.getChildFile (argv[2]);

    for (const auto& info : orva::dictionaries)
    {
        const auto dictionary = orva::train ((corpus.*info.createSamples)(), info.size, info.id);

        if (dictionary.getSize() != info.size || ! target.getChildFile (info.fileName).replaceWithData (dictionary.getData(), dictionary.getSize()))
            throw std::runtime_error (std::string ("Can't write ") + info.fileName);

        std::cout << info.fileName << ": " << dictionary.getSize() << " bytes\n";
    }

    return 0;
}
catch (const std::exception& error)
{
    std::cerr << error.what() << "\n";
    return 1;
}
