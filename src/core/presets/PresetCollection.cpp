#include "core/presets/PresetCollection.h"

#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"
#include "base/system/FileSearch.h"
#include "base/system/Trash.h"
#include "base/trees/ValueTreeConversion.h"
#include "core/presets/PresetBrowserFileHelpers.h"

#include <set>

namespace orva::PresetCollection
{

static const juce::Identifier FilePath ("FilePath"), Collection ("PresetCollection");
static constexpr auto textStart = "[START_PRESETS]", textEnd = "[END_PRESETS]";

juce::ValueTree build (const juce::File& allPresets, const juce::File& folder, juce::File& unreadable, const MayGoOn& mayGoOn)
{
    juce::ValueTree collection (Collection);
    const auto files = PresetBrowserFileHelpers::findPresets (nullptr, folder, true);

    for (const auto& file : files)
    {
        if (mayGoOn != nullptr && ! mayGoOn (collection.getNumChildren(), files.size()))
            return {};

        const auto xml = checked::parseXml (file);

        if (xml == nullptr)
        {
            unreadable = file;
            return {};
        }

        xml->setAttribute (FilePath, file.getRelativePathFrom (allPresets).replaceCharacter ('\\', '/'));
        collection.appendChild (juce::ValueTree::fromXml (*xml), nullptr);
    }

    return collection;
}

//==============================================================================
juce::String toText (const juce::ValueTree& collection)
{
    return textStart + compressValueTree (collection) + textEnd;
}

bool isCollectionText (const juce::String& text)
{
    const auto trimmed = text.trim();      // mails and web pages add line breaks
    return trimmed.startsWith (textStart) && trimmed.endsWith (textEnd);
}

juce::ValueTree fromText (const juce::String& text)
{
    juce::MemoryBlock data;

    if (! checked::decodeBase64 (text.fromFirstOccurrenceOf (textStart, false, false).upToFirstOccurrenceOf (textEnd, false, false), data))
        return {};

    return checked::readCompressedValueTree (data.getData(), data.getSize());
}

bool writeArchive (const juce::ValueTree& collection, const juce::File& file)
{
    juce::MemoryOutputStream compressed;

    {
        juce::GZIPCompressorOutputStream compressor (compressed, 9);
        collection.writeToStream (compressor);
    }

    return replaceFileWithData (file, compressed.getData(), compressed.getDataSize());
}

juce::ValueTree readArchive (const juce::File& file)
{
    const auto input = checked::openFile (file);
    return input != nullptr ? checked::readCompressedValueTree (*input) : juce::ValueTree();
}

//==============================================================================
/** None for a path that leads out of the folder, or to what is no preset. */
static juce::File findTarget (const juce::File& folder, const juce::String& path)
{
    if (juce::File::isAbsolutePath (path))
        return {};

    for (const auto& name : juce::StringArray::fromTokens (path, "/", {}))
        if (name.isEmpty() || name.startsWithChar ('.') || name.containsChar ('\\'))
            return {};

    const auto target = getFileIn (folder, path);
    return PresetBrowserFileHelpers::isVisiblePreset (target) ? target : juce::File();
}

/** The wanted file, unless another preset of the collection has it: then one with a number behind the name. Nobody agreed to replace what
    has such a name already, so it is only used again for the same preset. */
static juce::File findOwnTarget (const juce::File& wanted, const juce::XmlElement& preset, const std::set<juce::File>& taken)
{
    auto target = wanted;

    const auto isFree = [&]
    {
        return ! target.exists() || preset.isEquivalentTo (checked::parseXml (target).get(), true);
    };

    for (int number = 2; taken.contains (target) || (target != wanted && ! isFree()); ++number)
        target = getFileIn (wanted.getParentDirectory(), wanted.getFileNameWithoutExtension() + " " + juce::String (number) + PresetBrowserFileHelpers::extension);

    return target;
}

ImportResult importPresets (const juce::ValueTree& collection, const juce::File& allPresets, const juce::File& category, bool replaceExisting, const MayGoOn& mayGoOn)
{
    ImportResult result;
    std::set<juce::File> taken;

    for (const auto& preset : collection)
    {
        if (mayGoOn != nullptr && ! mayGoOn (result.numImported + result.numKept + result.numFailed, collection.getNumChildren()))
            break;

        auto target = findTarget (allPresets, preset[FilePath].toString());
        const auto xml = preset.createXml();

        if (target == juce::File() || xml == nullptr || ! xml->hasTagName ("Preset"))
        {
            ++result.numFailed;
            continue;
        }

        xml->removeAttribute (FilePath);

        if (category != juce::File())
            target = getFileIn (category, target.getFileName());

        target = findOwnTarget (target, *xml, taken);
        taken.insert (target);

        const auto exists = target.existsAsFile();

        if (exists && replaceExisting && ! xml->isEquivalentTo (checked::parseXml (target).get(), true))
            copyToTrash (target);

        if (exists && ! replaceExisting)
            ++result.numKept;
        else if (target.getParentDirectory().createDirectory().wasOk() && PresetBrowserFileHelpers::writePreset (target, *xml))
            ++result.numImported;
        else
            ++result.numFailed;
    }

    return result;
}

} // namespace orva::PresetCollection
