/*
 * Owns one heap block from the C allocator and keeps data null exactly when size is 0. Allocation,
 * growth and emptying go through Resize, while moving and assigning hand over the two fields, so a
 * block has one owner.
 */
#include "core/ByteBuffer.h"

#include <cstdlib>
#include <cstring>
#include <utility>

ByteBuffer::ByteBuffer (size_t n)
{
    Resize (n);
}

ByteBuffer::ByteBuffer (const void* source, size_t n) : ByteBuffer (n)
{
    if (size > 0)
        std::memcpy (data, source, size);
}

ByteBuffer::ByteBuffer (const ByteBuffer& other) : ByteBuffer (other.data, other.size) {}

ByteBuffer::ByteBuffer (ByteBuffer&& other) noexcept
    : data (std::exchange (other.data, nullptr)), size (std::exchange (other.size, 0))
{
}

// The parameter already holds a copy or a moved block. After the swap it carries the old block
// away and frees it, so self-assignment needs no test.
ByteBuffer& ByteBuffer::operator= (ByteBuffer other) noexcept
{
    std::swap (data, other.data);
    std::swap (size, other.size);
    return *this;
}

ByteBuffer::~ByteBuffer()
{
    std::free (data);
}

size_t ByteBuffer::Resize (size_t n)
{
    auto* block = n == 0 ? nullptr : static_cast<uint8_t*> (data == nullptr ? std::calloc (n, 1) : std::realloc (data, n));
    // A failed realloc leaves the old block allocated, so it is freed here, as it is for n = 0.
    if (block == nullptr)
        std::free (data);
    data = block;
    size = block != nullptr ? n : 0;
    return size;
}

void ByteBuffer::SetByte (size_t offset, uint8_t value)
{
    if (offset < size)
        data[offset] = value;
}

void ByteBuffer::Write (size_t offset, const void* source, size_t n)
{
    std::memcpy (data + offset, source, n);
}

namespace
{
bool isLineEnd (uint8_t byte)
{
    return byte == '\r' || byte == '\n';
}
}

int findLineEnd (const ByteBuffer& buffer)
{
    for (size_t i = 0; i < buffer.GetSize(); ++i)
        if (isLineEnd (buffer.GetData()[i]))
            return int (i) + 1;
    return -1;
}

int findLastLineEnd (const ByteBuffer& buffer)
{
    // i stands one past the byte, so the unsigned count can end at 0. For "ab\r\n" this gives 4,
    // findLineEnd 3.
    for (size_t i = buffer.GetSize(); i > 0; --i)
        if (isLineEnd (buffer.GetData()[i - 1]))
            return int (i);
    return -1;
}
