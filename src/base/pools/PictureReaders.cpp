#include "base/pools/PictureReaders.h"

#include <csetjmp>
#include <cstdio>
#include <jpeglib.h>
#include <png.h>
#include <string_view>

// Both libraries leave by longjmp at an error. So what has to be deleted lives outside of the functions that call setjmp.

namespace orva::PictureReaders
{

namespace
{
bool isTooLarge (size_t width, size_t height)
{
    constexpr size_t mostPixels = 1 << 27;
    return width == 0 || height == 0 || width > mostPixels / height;
}

/** Copies only the parts that hold the picture: of texts and colour profiles libpng believes any length. */
juce::MemoryBlock takePngPicture (const void* file, size_t numBytes)
{
    constexpr size_t sizeOfSignature = 8, sizeOfFrame = 12;      // of a part: length, name and checksum
    const auto* data = static_cast<const char*> (file);
    juce::MemoryBlock picture (data, juce::jmin (sizeOfSignature, numBytes));

    for (auto position = sizeOfSignature; position + sizeOfFrame <= numBytes;)
    {
        const auto size = juce::jmin (numBytes - position, juce::ByteOrder::bigEndianInt (data + position) + sizeOfFrame);
        const std::string_view name (data + position + 4, 4);

        if (name == "IHDR" || name == "PLTE" || name == "tRNS" || name == "IDAT" || name == "IEND")
            picture.append (data + position, size);

        position += size;
    }

    return picture;
}

class PngReader
{
public:
    PngReader (const void* data, size_t numBytes)
        : picture (takePngPicture (data, numBytes)), next (reinterpret_cast<const uint8_t*> (picture.begin())), numLeft (picture.getSize()),
          png (png_create_read_struct (PNG_LIBPNG_VER_STRING, nullptr, [] (png_structp p, png_const_charp) { png_longjmp (p, 1); }, [] (png_structp, png_const_charp) {})),
          info (png != nullptr ? png_create_info_struct (png) : nullptr)
    {
    }

    ~PngReader()    { png_destroy_read_struct (&png, &info, nullptr); }

    bool readHeader()
    {
        if (info == nullptr || setjmp (png_jmpbuf (png)) != 0)
            return false;

        png_set_read_fn (png, this, [] (png_structp p, png_bytep target, size_t size) { static_cast<PngReader*> (png_get_io_ptr (p))->read (target, size); });
        png_read_info (png, info);

        width = png_get_image_width (png, info);
        height = png_get_image_height (png, info);

        if (isTooLarge (width, height))
            return false;

        hasAlpha = (png_get_color_type (png, info) & PNG_COLOR_MASK_ALPHA) != 0 || png_get_valid (png, info, PNG_INFO_tRNS) != 0;

        // Each kind of file gives 8 bits of red, green, blue and alpha.
        png_set_strip_16 (png);
        png_set_expand (png);
        png_set_gray_to_rgb (png);
        png_set_add_alpha (png, 0xff, PNG_FILLER_AFTER);
        return true;
    }

    bool readRows (png_bytepp rows)
    {
        if (setjmp (png_jmpbuf (png)) != 0)
            return false;

        png_read_image (png, rows);
        return true;
    }

    size_t width = 0, height = 0;
    bool hasAlpha = false;

private:
    void read (png_bytep target, size_t size)
    {
        if (size > numLeft)
            png_error (png, "The file is incomplete");

        std::memcpy (target, next, size);
        next += size;
        numLeft -= size;
    }

    const juce::MemoryBlock picture;
    const uint8_t* next;
    size_t numLeft;
    png_structp png;
    png_infop info;
};

//==============================================================================
class JpegReader
{
public:
    JpegReader()
    {
        decoder.err = jpeg_std_error (&errors);
        decoder.client_data = this;
        errors.error_exit = [] (j_common_ptr d) { longjmp (static_cast<JpegReader*> (d->client_data)->atError, 1); };
        errors.emit_message = [] (j_common_ptr, int) {};
        errors.output_message = [] (j_common_ptr) {};
    }

    ~JpegReader()   { jpeg_destroy_decompress (&decoder); }

    bool readHeader (const void* data, size_t numBytes)
    {
        if (setjmp (atError) != 0)
            return false;

        jpeg_create_decompress (&decoder);
        progress.progress_monitor = [] (j_common_ptr d) { static_cast<JpegReader*> (d->client_data)->countScans(); };
        decoder.progress = &progress;
        jpeg_mem_src (&decoder, static_cast<const unsigned char*> (data), numBytes);
        jpeg_read_header (&decoder, TRUE);

        if (isTooLarge (decoder.image_width, decoder.image_height))
            return false;

        decoder.out_color_space = JCS_RGB;
        jpeg_start_decompress (&decoder);
        return true;
    }

    /** Fills a row with red, green and blue. */
    bool readRow (uint8_t* row)
    {
        return setjmp (atError) == 0 && jpeg_read_scanlines (&decoder, &row, 1) == 1;
    }

    int getWidth() const    { return static_cast<int> (decoder.output_width); }
    int getHeight() const   { return static_cast<int> (decoder.output_height); }

private:
    /** A few bytes can ask for one more way through the whole picture. Programs write a dozen. */
    void countScans()
    {
        constexpr int mostScans = 64;

        if (decoder.input_scan_number > mostScans)
            longjmp (atError, 1);
    }

    jpeg_decompress_struct decoder {};
    jpeg_progress_mgr progress {};
    jpeg_error_mgr errors {};
    jmp_buf atError {};
};

//==============================================================================
/** The numbers that codes of growing length stand for; fewer than wanted where they are damaged. */
std::vector<uint8_t> expandCodes (const std::vector<uint8_t>& packed, int bitsPerPixel, size_t numWanted)
{
    constexpr int longestCode = 12, maxCodes = 1 << longestCode;
    const int clearCode = 1 << bitsPerPixel, endCode = clearCode + 1;

    // A code means what an earlier one means, followed by one number.
    std::array<int, maxCodes> earlier {};
    std::array<uint8_t, maxCodes> last {};
    std::array<uint8_t, maxCodes + 1> reversed {};
    std::vector<uint8_t> result;

    int codeLength = bitsPerPixel + 1, numCodes = clearCode + 2, previous = -1, numBits = 0;
    uint32_t bits = 0;
    uint8_t first = 0;

    for (const auto byte : packed)
    {
        bits |= static_cast<uint32_t> (byte) << numBits;
        numBits += 8;

        while (numBits >= codeLength)
        {
            const auto code = static_cast<int> (bits & ((1u << codeLength) - 1));
            bits >>= codeLength;
            numBits -= codeLength;

            if (code == clearCode)
            {
                codeLength = bitsPerPixel + 1;
                numCodes = clearCode + 2;
                previous = -1;
                continue;
            }

            if (code == endCode || code > numCodes || (previous < 0 && code > endCode))
                return result;

            size_t length = 0;
            auto rest = code;

            if (code == numCodes)       // the one that is made by this very step
            {
                reversed[length++] = first;
                rest = previous;
            }

            for (; rest > endCode; rest = earlier[static_cast<size_t> (rest)])
                reversed[length++] = last[static_cast<size_t> (rest)];

            reversed[length++] = first = static_cast<uint8_t> (rest);
            result.insert (result.end(), reversed.rend() - static_cast<std::ptrdiff_t> (length), reversed.rend());

            if (result.size() >= numWanted)
                return result;

            if (previous >= 0 && numCodes < maxCodes)
            {
                earlier[static_cast<size_t> (numCodes)] = previous;
                last[static_cast<size_t> (numCodes)] = first;

                if (++numCodes == 1 << codeLength && codeLength < longestCode)
                    ++codeLength;
            }

            previous = code;
        }
    }

    return result;
}

class GifReader
{
public:
    GifReader (const void* data, size_t numBytes) : input (data, numBytes, false) {}

    juce::Image read()
    {
        input.setPosition (10);     // behind the name of the format and the size of the whole
        readPalette (2);

        while (! input.isExhausted())
        {
            const auto kind = input.readByte();

            if (kind == ',')
                return readFrame();

            if (kind == '!')
                readExtension();
            else
                break;
        }

        return {};
    }

private:
    void readPalette (int numBytesBehindFlags)
    {
        const auto flags = input.readByte();
        input.skipNextBytes (numBytesBehindFlags);

        if ((flags & 0x80) != 0)
            for (int i = 0; i < 2 << (flags & 7); ++i)
            {
                uint8_t rgb[3] {};
                input.read (rgb, 3);
                palette[static_cast<size_t> (i)] = juce::PixelARGB (0xff, rgb[0], rgb[1], rgb[2]);
            }

        isInterlaced = (flags & 0x40) != 0;
    }

    std::vector<uint8_t> readBlocks()
    {
        std::vector<uint8_t> bytes;

        while (const auto size = static_cast<uint8_t> (input.readByte()))
        {
            const auto start = bytes.size();
            bytes.resize (start + size);

            if (input.read (bytes.data() + start, size) != size)
                break;
        }

        return bytes;
    }

    void readExtension()
    {
        constexpr char graphicControl = static_cast<char> (0xf9);
        const auto kind = input.readByte();
        const auto bytes = readBlocks();

        if (kind == graphicControl && bytes.size() >= 4 && (bytes[0] & 1) != 0)
            transparent = bytes[3];
    }

    juce::Image readFrame()
    {
        input.skipNextBytes (4);
        const int width = static_cast<uint16_t> (input.readShort()), height = static_cast<uint16_t> (input.readShort());
        readPalette (0);
        const int bitsPerPixel = input.readByte();

        if (isTooLarge (static_cast<size_t> (width), static_cast<size_t> (height)) || bitsPerPixel < 1 || bitsPerPixel > 8)
            return {};

        const auto indices = expandCodes (readBlocks(), bitsPerPixel, static_cast<size_t> (width) * static_cast<size_t> (height));

        if (indices.empty())
            return {};

        if (transparent >= 0)
            palette[static_cast<size_t> (transparent)] = {};

        juce::Image image (transparent >= 0 ? juce::Image::ARGB : juce::Image::RGB, width, height, true);
        const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
        auto index = indices.begin();

        for (const auto row : getRows (height))
            for (int x = 0; x < width && index != indices.end(); ++x, ++index)
            {
                if (transparent >= 0)
                    reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, row))->set (palette[*index]);
                else
                    reinterpret_cast<juce::PixelRGB*> (pixels.getPixelPointer (x, row))->set (palette[*index]);
            }

        return image;
    }

    /** The rows of the picture in the order of the file */
    std::vector<int> getRows (int height) const
    {
        std::vector<int> rows;

        for (const auto& [start, step] : isInterlaced ? std::vector<std::pair<int, int>> { { 0, 8 }, { 4, 8 }, { 2, 4 }, { 1, 2 } } : std::vector<std::pair<int, int>> { { 0, 1 } })
            for (int y = start; y < height; y += step)
                rows.push_back (y);

        return rows;
    }

    juce::MemoryInputStream input;
    std::array<juce::PixelARGB, 256> palette {};
    int transparent = -1;
    bool isInterlaced = false;
};
} // namespace

juce::Image readGif (const void* data, size_t numBytes)
{
    return GifReader (data, numBytes).read();
}

juce::Image readPng (const void* data, size_t numBytes)
{
    PngReader reader (data, numBytes);

    if (! reader.readHeader())
        return {};

    std::vector<uint8_t> bytes (reader.width * reader.height * 4);
    std::vector<uint8_t*> rows;

    for (size_t y = 0; y < reader.height; ++y)
        rows.push_back (bytes.data() + y * reader.width * 4);

    if (! reader.readRows (rows.data()))
        return {};

    juce::Image image (reader.hasAlpha ? juce::Image::ARGB : juce::Image::RGB, static_cast<int> (reader.width), static_cast<int> (reader.height), false);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);

    for (int y = 0; y < pixels.height; ++y)
    {
        const auto* source = rows[static_cast<size_t> (y)];

        for (int x = 0; x < pixels.width; ++x, source += 4)
        {
            juce::PixelARGB pixel (source[3], source[0], source[1], source[2]);

            if (reader.hasAlpha)
            {
                pixel.premultiply();
                *reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, y)) = pixel;
            }
            else
            {
                reinterpret_cast<juce::PixelRGB*> (pixels.getPixelPointer (x, y))->set (pixel);
            }
        }
    }

    return image;
}

juce::Image readJpeg (const void* data, size_t numBytes)
{
    JpegReader reader;

    if (! reader.readHeader (data, numBytes))
        return {};

    juce::Image image (juce::Image::RGB, reader.getWidth(), reader.getHeight(), true);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    std::vector<uint8_t> row (static_cast<size_t> (pixels.width) * 3);

    for (int y = 0; y < pixels.height; ++y)
    {
        if (! reader.readRow (row.data()))
            return {};

        for (int x = 0; x < pixels.width; ++x)
        {
            const auto* source = row.data() + 3 * x;
            reinterpret_cast<juce::PixelRGB*> (pixels.getPixelPointer (x, y))->setARGB (0xff, source[0], source[1], source[2]);
        }
    }

    return image;
}

} // namespace orva::PictureReaders
