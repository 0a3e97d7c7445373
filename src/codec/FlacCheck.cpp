/*
 * Runs libFLAC over a whole file without keeping its samples. The callbacks get a FlacCheck
 * through their void pointer: noteInfo stores the stream info, against which checkFrame holds each
 * frame, and checkFrame and noteError record errors. isIntactFlacFile judges that state once the
 * decoder has finished.
 */
#include "codec/FlacCheck.h"
#include <FLAC/stream_decoder.h>

namespace olac
{

struct FlacCheck
{
    const juce::Thread* thread;
    FLAC__StreamMetadata_StreamInfo info {};
    uint64_t numFrames = 0;
    bool hasErrors = false;
};

static void noteInfo (const FLAC__StreamDecoder*, const FLAC__StreamMetadata* metadata, void* check)
{
    if (metadata->type == FLAC__METADATA_TYPE_STREAMINFO)
        static_cast<FlacCheck*> (check)->info = metadata->data.stream_info;
}

static FLAC__StreamDecoderWriteStatus checkFrame (const FLAC__StreamDecoder*, const FLAC__Frame* frame, const FLAC__int32* const*, void* check)
{
    auto& state = *static_cast<FlacCheck*> (check);
    const auto& header = frame->header;
    state.numFrames += header.blocksize;

    // The start of the file has no checksum of its own, but every frame repeats what it says.
    if (header.sample_rate != state.info.sample_rate || header.channels != state.info.channels || header.bits_per_sample != state.info.bits_per_sample)
        state.hasErrors = true;

    const auto isStopped = state.thread != nullptr && state.thread->threadShouldExit();
    // Aborting makes the processing call below return false, so a stopped thread gives false
    // without being noted as an error.
    return state.hasErrors || isStopped ? FLAC__STREAM_DECODER_WRITE_STATUS_ABORT : FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
}

static void noteError (const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void* check)
{
    // libFLAC looks for the next frame after an error and goes on, so the flag has to remember it.
    static_cast<FlacCheck*> (check)->hasErrors = true;
}

bool isIntactFlacFile (const juce::File& file, const juce::Thread* thread)
{
    const std::unique_ptr<FLAC__StreamDecoder, void (*) (FLAC__StreamDecoder*)> decoder (FLAC__stream_decoder_new(), FLAC__stream_decoder_delete);
    FlacCheck check { thread };

    // The decoder accepts this setting only before it is initialised.
    if (decoder == nullptr || ! FLAC__stream_decoder_set_md5_checking (decoder.get(), true))
        return false;

    if (FLAC__stream_decoder_init_file (decoder.get(), file.getFullPathName().toRawUTF8(), checkFrame, noteInfo, noteError, &check)
            != FLAC__STREAM_DECODER_INIT_STATUS_OK)
        return false;

    const auto reachedEnd = FLAC__stream_decoder_process_until_end_of_stream (decoder.get());
    // The MD5 sum of the decoded samples is compared here, so this must come before the verdict.
    const auto hasRightChecksum = FLAC__stream_decoder_finish (decoder.get());

    // A total of 0 means that the encoder didn't know the length, so there is nothing to compare
    // the count with.
    return reachedEnd && hasRightChecksum && ! check.hasErrors && (check.info.total_samples == 0 || check.info.total_samples == check.numFrames);
}

} // namespace olac
