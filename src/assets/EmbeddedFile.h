#pragma once

#include <cstddef>

namespace orva
{

/** A file that was compiled into the program. One zero byte follows its data. */
struct EmbeddedFile
{
    const char* name;
    const char* data;
    size_t size;
};

struct EmbeddedFiles
{
    const EmbeddedFile* first;
    const EmbeddedFile* last;

    const EmbeddedFile* begin() const noexcept      { return first; }
    const EmbeddedFile* end() const noexcept        { return last; }
};

} // namespace orva
