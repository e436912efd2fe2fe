#pragma once

#include <cstddef>
#include <cstdint>

/** A growable block of bytes. When memory runs out it becomes empty instead of throwing. */
class ByteBuffer
{
public:
    ByteBuffer() = default;
    explicit ByteBuffer (size_t n); // zero bytes
    ByteBuffer (const void* source, size_t n);
    ByteBuffer (const ByteBuffer& other);
    ByteBuffer (ByteBuffer&& other) noexcept;
    ByteBuffer& operator= (ByteBuffer other) noexcept;
    ~ByteBuffer();

    /** Keeps the first bytes; added ones are not cleared. Returns the new size. */
    size_t Resize (size_t n);
    size_t GetSize() const { return size; }
    uint8_t* GetData() { return data; }
    const uint8_t* GetData() const { return data; }

    /** The caller keeps the offset inside the buffer; null when it is empty. */
    uint8_t* GetPtr (size_t offset) { return data != nullptr ? data + offset : nullptr; }
    const uint8_t* GetPtr (size_t offset) const { return data != nullptr ? data + offset : nullptr; }
    void SetByte (size_t offset, uint8_t value);
    void Write (size_t offset, const void* source, size_t n);

private:
    uint8_t* data = nullptr;
    size_t size = 0;
};

// Position, counted from 1, of the first or last CR or LF; -1: none.
int findLineEnd (const ByteBuffer& buffer);
int findLastLineEnd (const ByteBuffer& buffer);
