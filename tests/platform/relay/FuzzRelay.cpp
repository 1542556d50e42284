// Frames that are right, nearly right or nonsense, at the decoder, the room server and the client. Whatever the server
// answers must fit into a frame, and whatever was read must be writable.

#include <cstdlib>

#include "Ear.h"
#include "Puppet.h"
#include "relay/FrameSocket.h"
#include "relay/RoomServerCore.h"

using namespace relay;

namespace {

// Aborts rather than using assert, so that the fuzzer sees a failure in builds with NDEBUG too.
void require(bool condition) {
    if (!condition) std::abort();
}

// Those of both sides, so that a few bytes of input lead into a room and to what happens there.
const std::vector<Bytes>& soundFrames() {
    // Built once, as these are needed for nearly every input. The login must stay first, because
    // talkToServer sends entry 0 to log in.
    static const std::vector<Bytes> all = [] {
        Hashtable table;
        table.put(0, 5);
        table.put(3, 1.5f);
        table.put(200, uint8_t(40));
        Hashtable property;
        property.put("", true);
        property.put("more", Object::Array{table, JString("x")});
        const Writer frames[] = {
            Writer(Frame::LOGIN).byte(WIRE_VERSION).text("a").text("1").text("n").text("i"),
            Writer(Frame::PING).number(5),
            Writer(Frame::JOIN).text("r").byte(1).number(50),
            Writer(Frame::REFUSED).number(3).text("no"),
            Writer(Frame::PONG).number(5).number(7),
            Writer(Frame::ROOM)
                .number(0)
                .text("")
                .text("r")
                .number(1)
                .value(property)
                .byte(1)
                .number(1)
                .text("n")
                .text("i")
                .number(0),
            Writer(Frame::ENTERED).number(2).text("n").text("i"),
            Writer(Frame::LEFT).number(2),
            Writer(Frame::EVENT).number(1).byte(102).value(table),
            Writer(Frame::EVENT).number(2).byte(100).value(table),
            Writer(Frame::PROPERTIES).value(property),
        };
        std::vector<Bytes> all;
        for (const Writer& frame : frames) all.push_back(frame.frame());
        return all;
    }();
    return all;
}

// Hands out the fuzzer's bytes one by one. It is passed by value, so each talk starts again at the
// first byte.
class Input {
public:
    Input(const uint8_t* data, size_t size) : at(data), end(data + size) {}
    bool empty() const { return at == end; }
    // Past the end it gives zeros, so a frame begun near the end is still completed.
    uint8_t byte() { return at == end ? 0 : *at++; }

    // A sound frame with up to three bytes changed, or any bytes at all.
    Bytes frame() {
        const uint8_t kind = byte();
        // With 11 sound frames, kinds 0 to 43 choose one of them and 44 to 255 make a raw frame
        // whose length is the next byte. Kind 22 is frame 22 / 4 = 5, the room reply, with 22 % 4
        // = 2 changes.
        if (kind >= 4 * soundFrames().size()) {
            Bytes frame(byte());
            for (uint8_t& value : frame) value = byte();
            return frame;
        }
        Bytes frame = soundFrames()[kind / 4];
        for (int changes = kind % 4; changes > 0; --changes) {
            const size_t where = byte() % frame.size();
            frame[where] = byte();
        }
        return frame;
    }

private:
    const uint8_t* at;
    const uint8_t* end;
};

struct Desk final : RoomServerCore::Links {
    RoomServerCore core{*this};
    bool open[3] = {};

    void send(int link, const std::shared_ptr<const Bytes>& frame) override {
        // The server may send only to a link that is open, and only what fits into a frame.
        require(open[link] && frame->size() <= MAX_FRAME);
    }
    // Called when the server itself drops a link; the next input byte for that link opens it anew.
    void close(int link) override { open[link] = false; }
};

void talkToServer(Input input) {
    Desk desk;
    int64_t now = 0;
    while (!input.empty()) {
        // One byte chooses both the link and the time that passes: 100 means link 1, 33 ms later.
        // Above 250 it closes a link that is open.
        const uint8_t what = input.byte();
        const int link = what % 3;
        now += what / 3;
        if (!desk.open[link]) {
            desk.open[link] = true;
            desk.core.opened(link, now);
            // Logs in right away, so that no input is spent on getting past the login.
            desk.core.received(link, soundFrames()[0], now);
            require(desk.open[link]);  // a refused login would end everything here
        } else if (what > 250) {
            desk.open[link] = false;
            desk.core.closed(link, now);
        } else {
            desk.core.received(link, input.frame(), now);
        }
        desk.core.tick(now);
    }
}

void talkToClient(Input input) {
    Puppet puppet;
    Ear ear("7");
    ear.connect();
    puppet.acceptLogin();
    ear.client->service(true);
    require(ear.take() == Lines{"connect return 0"});
    while (!input.empty()) puppet.frames.push_back(input.frame());
    // All frames wait in the queue for one service. The client may have left the server by the end
    // of it, and raising an event must be harmless even then.
    ear.client->service(true);
    ear.raise(1);
    ear.client->service(true);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const Bytes bytes(data, data + size);
    // The splitting works on a copy, so that the reader below still gets all the bytes. Its frames
    // are not checked; it only has to survive any input.
    Bytes stream = bytes;
    std::vector<Bytes> frames;
    splitFrames(stream, frames);

    Reader in(bytes);
    const Object value = in.value();
    if (in.isSound()) {
        Writer out(Frame::EVENT);
        out.value(value);
        // A value that was read soundly may fail to be written for one reason only: it is too big
        // for a frame.
        require(out.isSound() || out.frame().size() > MAX_FRAME);
    }
    talkToServer({data, size});
    talkToClient({data, size});
    return 0;
}
