#include "tools/packer/Packer.h"
#include "codec/ChannelFileName.h"
#include "codec/OrvaLosslessAudioFormatWriter.h"
#include "tools/packer/ArchiveWriter.h"
#include "tools/packer/ConcatenatedReader.h"
#include "tools/packer/SampleMapCheck.h"

namespace orva::packer
{

static void require (bool condition, const juce::String& problem)
{
    if (! condition)
        throw std::runtime_error (problem.toStdString());
}

//==============================================================================
static const juce::Identifier fingerprintsId ("MonolithFingerprints");

//==============================================================================
class MapPacker
{
public:
    MapPacker (const Settings& s, ArchiveWriter* archiveToFill, const std::function<void (const juce::String&)>& logger)
        : settings (s), archive (archiveToFill), log (logger)
    {
    }

    /** All maps are checked before the first one is packed, which may take minutes. */
    void packAll()
    {
        std::vector<juce::ValueTree> maps;

        for (const auto& file : settings.maps)
            maps.push_back (reader.read (file));

        require (reader.mistakes.isEmpty(), reader.mistakes.joinIntoString ("\n"));

        for (size_t i = 0; i < maps.size(); ++i)
            pack (maps[i], settings.maps[static_cast<int> (i)]);
    }

private:
    void pack (juce::ValueTree& map, const juce::File& mapFile)
    {
        map.removeProperty (fingerprintsId, nullptr);

        for (int mic = 0; mic < SampleMapReader::getNumMics (map); ++mic)
            packChannel (map, mic);

        map.setProperty ("SaveMode", 2, nullptr);
        map.removeProperty ("MonolithReference", nullptr);

        const auto target = settings.mapFolder.getChildFile (mapFile.isAChildOf (settings.draftFolder) ? mapFile.getRelativePathFrom (settings.draftFolder) : mapFile.getFileName());
        require (target != mapFile, "The finished maps need another folder than " + mapFile.getParentDirectory().getFullPathName());
        require (target.getParentDirectory().createDirectory() && target.replaceWithText (map.toXmlString()), "Can't write " + target.getFullPathName());
        log (target.getFileName() + ": " + juce::String (map.getNumChildren()) + " samples");
    }

    /** Packs the samples of one microphone into a channel file, and notes in the map where they are. Samples with the same files lie at the same
        place. */
    void packChannel (juce::ValueTree& map, int mic)
    {
        ConcatenatedReader samples;
        juce::Time newest;
        std::map<juce::String, juce::ValueTree> packed;     // by their files

        for (auto sample : map)
        {
            const auto [entry, isNew] = packed.try_emplace (getFiles (sample), sample);

            if (! isNew)
            {
                for (const auto* name : { "MonolithOffset", "MonolithLength", "SampleRate" })
                    sample.setProperty (name, entry->second[name], nullptr);

                continue;
            }

            const auto wavFile = reader.getWavFile (sample.getNumChildren() > 0 ? sample.getChild (mic) : sample);
            const auto offset = samples.add (wavFile);
            newest = juce::jmax (newest, wavFile.getLastModificationTime());

            sample.setProperty ("MonolithOffset", offset, nullptr);
            sample.setProperty ("MonolithLength", samples.getLastLength(), nullptr);
            sample.setProperty ("SampleRate", samples.getLastSampleRate(), nullptr);
        }

        const auto name = olac::getChannelFileName (map["ID"], mic);
        map.setProperty (fingerprintsId, map[fingerprintsId].toString() + writeChannelFile (samples, settings.sampleFolder.getChildFile (name)) + ";", nullptr);

        if (archive != nullptr)
        {
            const auto flac = encodeAsFlac (samples);
            archive->addMonolith (name, getTimeOfVersion (newest, flac), flac);
        }
    }

    /** On the day before the newest WAV file, at a time that follows from what is packed: whoever installs the archive knows other versions of
        the file by their time, and one that only lacks a sample has no newer WAV file. */
    static juce::Time getTimeOfVersion (juce::Time newest, const juce::MemoryBlock& flac)
    {
        constexpr size_t secondsOfDay = 24 * 60 * 60;
        const auto hash = std::hash<std::string_view>() ({ static_cast<const char*> (flac.getData()), flac.getSize() });
        return newest - juce::RelativeTime::seconds (static_cast<double> (hash % secondsOfDay));
    }

    juce::String getFiles (const juce::ValueTree& sample) const
    {
        auto files = reader.getWavFile (sample).getFullPathName();

        for (const auto& mic : sample)
            files << "\n" << reader.getWavFile (mic).getFullPathName();

        return files;
    }

    /** Returns the fingerprints by which the map knows the file, and the one that the archive makes of the same samples with the other dynamics. */
    juce::String writeChannelFile (ConcatenatedReader& samples, const juce::File& target)
    {
        const auto problem = "Can't write " + target.getFullPathName();
        require (target.getParentDirectory().createDirectory(), problem);
        const juce::TemporaryFile temporary (target), other (target);

        auto fingerprints = encode (samples, temporary.getFile(), settings.fullDynamics);

        if (archive != nullptr)
            fingerprints << "," << encode (samples, other.getFile(), ! settings.fullDynamics);

        require (temporary.overwriteTargetFileWithTemporary(), problem);
        log (target.getFileName() + ": " + juce::File::descriptionOfSizeInBytes (target.getSize()) + ", "
             + juce::String (50.0 * (double) target.getSize() / (double) (samples.lengthInSamples * samples.numChannels), 1) + " % of 16-bit WAV files");
        return fingerprints;
    }

    static juce::String encode (ConcatenatedReader& samples, const juce::File& file, bool fullDynamics)
    {
        const auto problem = "Can't write " + file.getFullPathName();
        auto output = std::make_unique<juce::FileOutputStream> (file);
        require (output->openedOk(), problem);

        {
            olac::OrvaLosslessAudioFormatWriter writer (output.release(), samples.sampleRate, (int) samples.numChannels);

            if (fullDynamics)
                writer.options.normalisation = olac::EncoderOptions::Normalisation::perChunk;

            require (writer.writeFromAudioReader (samples, 0, -1) && writer.flush(), problem);
        }

        juce::FileInputStream written (file);
        return olac::FileHeader (written).getFingerprint();
    }

    static juce::MemoryBlock encodeAsFlac (ConcatenatedReader& samples)
    {
        juce::MemoryBlock file;
        constexpr auto smallest = 8;
        auto output = std::make_unique<juce::MemoryOutputStream> (file, false);
        std::unique_ptr<juce::AudioFormatWriter> writer (juce::FlacAudioFormat().createWriterFor (output.get(), samples.sampleRate, samples.numChannels,
                                                                                                  (int) samples.bitsPerSample, {}, smallest));
        require (writer != nullptr, "Can't encode FLAC");
        output.release();
        require (writer->writeFromAudioReader (samples, 0, -1), "Can't encode FLAC");
        writer.reset();
        return file;
    }

    const Settings& settings;
    ArchiveWriter* const archive;
    const std::function<void (const juce::String&)>& log;
    SampleMapReader reader { settings.wavFolder };
};

//==============================================================================
void pack (const Settings& settings, const std::function<void (const juce::String&)>& log)
{
    require (! settings.maps.isEmpty(), "There are no maps to pack");
    std::unique_ptr<ArchiveWriter> archive;

    if (settings.archive != juce::File())
    {
        require (settings.archive.getParentDirectory().createDirectory(), "Can't write " + settings.archive.getFullPathName());

        juce::DynamicObject::Ptr metadata = new juce::DynamicObject();
        metadata->setProperty ("Name", settings.archive.getFileNameWithoutExtension());
        archive = std::make_unique<ArchiveWriter> (settings.archive, settings.maxPartSize, juce::JSON::toString (metadata.get(), true));
    }

    MapPacker (settings, archive.get(), log).packAll();

    if (archive != nullptr)
        archive->finish();
}

} // namespace orva::packer
