/*
 * Opens links to the rooms of an in-memory hub and wraps the player's in a ThinLink, which can
 * hand over one frame at a time. Silence is made by a huge delay on his frames, and downtime by
 * making the hub unreachable when he opens a link.
 */
#include "BrokenLine/RoomLine.h"

// The player's end of a link.
class RoomLine::ThinLink : public relay::Link {
public:
    ThinLink(const RoomLine& line, std::unique_ptr<relay::Link> link) : line(line), link(std::move(link)) {}

    void send(const relay::Bytes& frame) override { link->send(frame); }
    bool receive(std::vector<relay::Bytes>& frames) override {
        isOpen = isOpen && link->receive(arrived);
        while (taken < arrived.size()) {
            frames.push_back(std::move(arrived[taken++]));
            // True even if the link has closed meanwhile, so that the frames left over aren't
            // lost. With three of them, the end is told at the fourth call.
            if (line.isThin) return true;
        }
        arrived.clear();
        taken = 0;
        return isOpen;
    }

private:
    const RoomLine& line;
    const std::unique_ptr<relay::Link> link;
    std::vector<relay::Bytes> arrived;
    size_t taken = 0;  // of those
    bool isOpen = true;
};

void RoomLine::cut(int downTime) {
    downUntil = now() + downTime * 1000;
    hub.cut(player);
}

void RoomLine::die() {
    constexpr int forever = 1'000'000'000;
    hub.setDelay(player, forever, forever);
}

std::unique_ptr<relay::Link> RoomLine::open(const std::string& address, const std::string& userName) {
    const bool isPlayer = userName == player;
    if (isPlayer) hub.setDelay(player, 0, 0);
    // This holds for the whole hub, so it is set at each opening. Otherwise the player's downtime
    // would shut out the others.
    hub.setReachable(!isPlayer || now() >= downUntil);
    std::unique_ptr<relay::Link> link = hub.open(address, userName);
    if (!isPlayer) return link;
    return std::make_unique<ThinLink>(*this, std::move(link));
}
