// Frames in a stream of bytes, and the limits of what they carry.

#include <gtest/gtest.h>

#include "relay/FrameSocket.h"
#include "relay/Wire.h"

using namespace relay;

TEST(Wire, FindsFramesHoweverTheStreamIsCut) {
    const std::vector<Bytes> sent = {{1, 2, 3}, {}, Bytes(300, 7), {9}};
    Bytes stream;
    // Each frame follows its length in two bytes, the high one first: 300 becomes 1 and 44. The
    // four frames make a stream of 312 bytes.
    for (const Bytes& frame : sent) {
        stream.push_back(uint8_t(frame.size() >> 8));
        stream.push_back(uint8_t(frame.size()));
        stream.insert(stream.end(), frame.begin(), frame.end());
    }
    for (size_t piece = 1; piece <= stream.size(); ++piece) {
        Bytes buffer;
        std::vector<Bytes> frames;
        for (size_t at = 0; at < stream.size(); at += piece) {
            const size_t end = std::min(at + piece, stream.size());
            buffer.insert(buffer.end(), stream.begin() + long(at), stream.begin() + long(end));
            // Complete frames move to the list, and an unfinished rest stays in the buffer for the
            // next piece. With pieces of one byte even the length arrives in two parts.
            splitFrames(buffer, frames);
        }
        ASSERT_EQ(frames, sent) << "pieces of " << piece;
        ASSERT_TRUE(buffer.empty());
    }
}

TEST(Wire, WritesNothingThatTheOtherSideWouldRefuse) {
    Hashtable deep, wide, fat;
    // Wraps an empty table MAX_NESTING times, which makes one level too many. The table found
    // inside the outermost is just deep enough.
    for (int i = 0; i < int(MAX_NESTING); ++i) {
        Hashtable outer;
        outer.put(0, deep);
        deep = outer;
    }
    for (int i = 0; i <= int(MAX_ENTRIES); ++i) wide.put(std::to_string(i), i);
    // Each text and the number of entries are within their limits; only the sum is too long for a
    // frame.
    for (int i = 0; i < 100; ++i) fat.put(uint8_t(i), JString(std::string(MAX_TEXT, 'x')));
    struct {
        const char* what;
        Object value;
        bool sound;
    } const cases[] = {
        {"deepest", *deep.find(0), true},
        {"too deep", deep, false},
        {"too many", wide, false},
        {"longest text", JString(std::string(MAX_TEXT, 'x')), true},
        {"too long a text", JString(std::string(MAX_TEXT + 1, 'x')), false},
        {"too long a frame", fat, false},
        {"most items", Object::Array(MAX_ENTRIES, 1.5f), true},
        {"too many items", Object::Array(MAX_ENTRIES + 1, 1.5f), false},
        {"nothing", {}, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Writer out(Frame::EVENT);
        out.value(c.value);
        EXPECT_EQ(out.isSound(), c.sound);
        if (!c.sound) continue;

        Reader in(out.frame());
        // Skips the kind of the frame, which stands before the value.
        in.byte();
        Writer again(Frame::EVENT);
        again.value(in.value());
        EXPECT_TRUE(in.isComplete());
        EXPECT_EQ(again.frame(), out.frame());
        // Every shorter beginning, down to no bytes at all, must be noticed as incomplete.
        for (size_t size = 0; size < out.frame().size(); ++size) {
            const Bytes cut(out.frame().begin(), out.frame().begin() + long(size));
            Reader broken(cut);
            broken.byte();
            broken.value();
            ASSERT_FALSE(broken.isSound()) << size;
        }
    }
}
