// Bytes from anywhere, at the frame decoder, the room server and the client. What each writes must be readable.

#include <cstdlib>

#include "Ear.h"
#include "Puppet.h"
#include "relay/FrameSocket.h"
#include "relay/RoomServerCore.h"
#include "relay/Wire.h"

using namespace relay;

namespace {

void require(bool condition) {
    if (!condition) std::abort();
}

struct Desk final : RoomServerCore::Links {
    RoomServerCore core{*this};
    std::vector<bool> open;

    void send(int link, const std::shared_ptr<const Bytes>& frame) override {
        require(open.at(size_t(link)) && frame->size() <= MAX_FRAME);
    }
    void close(int link) override { open.at(size_t(link)) = false; }
};

// Three links, two of them logged in, one in a room; each frame's first byte chooses who sends it and what time passes.
void talkToServer(const std::vector<Bytes>& frames) {
    Desk desk;
    int64_t now = 0;
    for (int link = 0; link < 3; ++link) {
        desk.open.push_back(true);
        desk.core.opened(link, now);
        const Writer login = Writer(Frame::LOGIN).byte(WIRE_VERSION).text("a").text("1").text("n").text("i");
        if (link > 0) desk.core.received(link, login.frame(), now);
        if (link > 1) desk.core.received(link, Writer(Frame::JOIN).text("r").byte(1).number(9).frame(), now);
    }
    for (const Bytes& frame : frames) {
        if (frame.empty()) continue;
        now += frame[0] >> 2;
        const int link = frame[0] & 3;
        if (link < 3 && desk.open[size_t(link)]) desk.core.received(link, {frame.begin() + 1, frame.end()}, now);
        desk.core.tick(now);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Bytes stream(data, data + size);
    std::vector<Bytes> frames;
    splitFrames(stream, frames);
    for (const Bytes& frame : frames) {
        Reader in(frame);
        const Object value = in.value();
        if (!in.isSound()) continue;
        Writer out(Frame::EVENT);
        require(out.value(value).isSound());
    }
    talkToServer(frames);

    Puppet puppet;
    Ear ear("7");
    ear.connect();
    puppet.acceptLogin();
    puppet.frames.insert(puppet.frames.end(), frames.begin(), frames.end());
    ear.client->service(true);
    return 0;
}
