#pragma once

#include <cstring>
#include <utility>

// An append-only byte buffer of 1000-byte chunks. It never moves what it holds, so a growing message is not copied
// while it is built. It owns its chunks; one thread fills and reads it.
class Strap {
public:
    struct Chunk {
        static constexpr int kCapacity = 1000;

        char data[kCapacity];
        int fill = 0;  // bytes used; only the last chunk has less than all
        Chunk* next = nullptr;
    };

    // Walks the chunks, in order.
    class Iterator {
    public:
        explicit Iterator(const Chunk* chunk) : _chunk(chunk) {}

        const char* data() const { return _chunk->data; }
        int size() const { return _chunk->fill; }

        Iterator& operator++() {
            _chunk = _chunk->next;
            return *this;
        }
        Iterator operator++(int) {
            Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const Iterator& other) const { return _chunk == other._chunk; }
        bool operator!=(const Iterator& other) const { return _chunk != other._chunk; }

    private:
        const Chunk* _chunk;  // null at the end
    };

    Strap() = default;
    Strap(const Strap& other) { append(other); }
    Strap& operator=(const Strap& other);
    ~Strap() { clear(); }

    void clear();

    // Both return the new total size. A negative length counts as 0.
    int append(const void* bytes, int length);
    int append(const char* bytes, int length) { return append(static_cast<const void*>(bytes), length); }
    void append(const Strap& other);

    bool empty() const { return _size == 0; }
    int size() const { return _size; }
    void output(void* destination) const;  // needs room for size() bytes

    Iterator begin() const { return Iterator(_first); }
    Iterator end() const { return Iterator(nullptr); }

private:
    Chunk* _first = nullptr;
    Chunk* _last = nullptr;
    int _size = 0;
};
