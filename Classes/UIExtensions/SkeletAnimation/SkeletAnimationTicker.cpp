/*
 * Calls animate on the registered players from one scheduled tick. Additions wait in a queue and
 * removals only mark the running entry as dead; the next tick applies both before it steps the
 * players, so the list does not change under the loop when animate adds or removes one.
 */
#include "UIExtensions/SkeletAnimation/SkeletAnimationTicker.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"

namespace {

constexpr float tickInterval = 1.f / 90;  // seconds

}  // namespace

SkeletAnimationTicker* SkeletAnimationTicker::instance() {
    static auto* ticker = new SkeletAnimationTicker;
    return ticker;
}

void SkeletAnimationTicker::start() {
    // The parent marks the ticker as started, so a call that found no base node can simply be
    // repeated.
    if (getParent()) return;
    Node* base = QKBatch::guiNode ? QKBatch::guiNode() : nullptr;
    QK_ASSERT(base, "no base game node for frame animations");
    if (!base) return;
    schedule([this](float dt) { globalAnimateTicker(dt); }, "globalAnimateTicker", tickInterval);
    base->addChild(this);
}

void SkeletAnimationTicker::add(SkeletAnimation* player) { pending.push_back(player); }

void SkeletAnimationTicker::remove(const SkeletAnimation* player, const SkeletAnimation::LayerMap& layers) {
    for (RunnedAnimData& entry : running) {
        if (!entry.alive || entry.player != player) continue;
        entry.alive = false;
        deleting.push_back({player, layers});
    }
    // A player added and removed between two ticks thus never reaches the running list.
    pending.erase(std::remove(pending.begin(), pending.end(), player), pending.end());
}

void SkeletAnimationTicker::globalAnimateTicker(float) {
    // Removals come before additions: entries are matched by address, and a player queued since
    // then may have the address of a removed one.
    for (const AnimDeletingData& gone : deleting) {
        const auto isGone = [&](const RunnedAnimData& entry) { return entry.player == gone.player; };
        running.erase(std::remove_if(running.begin(), running.end(), isGone), running.end());
    }
    deleting.clear();
    for (SkeletAnimation* player : pending) running.push_back({true, player});
    pending.clear();

    for (const RunnedAnimData& entry : running) {
        if (entry.alive) {
            entry.player->animate();
        } else {
            QK_LOG("UNKNOWN", "ANIM IS BROKEN! SUCCCEEEEES!");  // an earlier player's completion removed it
        }
    }
}
