/*
 * Routes touch, key and named custom events to registered listeners. dispatchEvent picks the path
 * by the event's type, hearers takes a sorted snapshot of the entries that fit, and tell calls
 * them in turn, checking each again just before its call. Touches need more state: a TouchListener
 * keeps the ids it claimed at their beginning, and by them it gets the later moves and the end.
 * Claimed touches that end while the dispatcher is off wait in lostEnds and go out as cancelled
 * before the next touch or key.
 */
#include "engine/Event.h"

#include <algorithm>

#include "engine/Director.h"
#include "engine/Node.h"

namespace engine {

Touch* Touch::create() {
    return createAutoreleased<Touch>([](Touch*) { return true; });
}

void Touch::setTouchInfo(int newId, float x, float y) {
    id = newId;
    // Must come before place changes. Calls with (10, 20) and then (15, 20) leave previous and
    // start at (10, 20) and place at (15, 20).
    previous = placed ? place : Vec2(x, y);
    place = {x, y};
    if (!placed) start = place;
    placed = true;
}

Vec2 Touch::getLocation() const { return Director::getInstance()->convertToGL(place); }
Vec2 Touch::getPreviousLocation() const { return Director::getInstance()->convertToGL(previous); }
Vec2 Touch::getStartLocation() const { return Director::getInstance()->convertToGL(start); }

void EventTouch::setTouches(const std::vector<Touch*>& value) {
    // Filled apart and moved in at the end, so the old list stays whole until the new one is
    // complete, even if both name the same touches.
    RefVector<Touch> taken;
    for (Touch* touch : value) taken.pushBack(touch);
    touches = std::move(taken);
}

std::vector<Touch*> EventTouch::getTouches() const { return {touches.begin(), touches.end()}; }

TouchListener* TouchListener::create() {
    return createAutoreleased<TouchListener>([](TouchListener*) { return true; });
}

bool TouchListener::claims(int id) const { return std::find(claimed.begin(), claimed.end(), id) != claimed.end(); }
// Takes out each occurrence of the id; an id that is not claimed changes nothing.
void TouchListener::drop(int id) { claimed.erase(std::remove(claimed.begin(), claimed.end(), id), claimed.end()); }

KeyListener* KeyListener::create() {
    return createAutoreleased<KeyListener>([](KeyListener*) { return true; });
}

// Registration.

void EventDispatcher::add(EventListener* listener, Node* node, bool fixed, int priority) {
    // A listener stands in entries at most once, whatever its node or priority. To register it
    // differently, remove it first.
    const bool legal = listener && std::none_of(entries.begin(), entries.end(),
                                                [&](const auto& entry) { return entry->listener == listener; });
    ENGINE_ASSERT(legal, "can't add a listener that is null or added already");
    if (!legal) return;
    if (auto* touches = dynamic_cast<TouchListener*>(listener)) touches->claimed.clear();  // of an earlier time
    // Shared, so that a snapshot from hearers still has the entry after remove has taken it out,
    // and can read its registered flag.
    entries.push_back(std::make_shared<Entry>(Entry{listener, node, fixed, priority}));
}

void EventDispatcher::addFixedListener(EventListener* listener, int priority, Node* owner) {
    add(listener, owner, true, priority);
}

void EventDispatcher::addSceneListener(EventListener* listener, Node* node) {
    ENGINE_ASSERT(node, "a listener of the scene needs a node");
    if (node) add(listener, node, false, 0);
}

EventListener* EventDispatcher::addCustomListener(const std::string& name, std::function<void(Event*)> function) {
    // The entry holds its own reference, so the returned pointer stays good after this local one
    // is gone, as long as the listener is registered.
    const auto listener = RefPtr<EventListener>::adopt(new CustomListener(name, std::move(function)));
    add(listener, nullptr, true, 0);
    return listener;
}

template <class Chosen>
void EventDispatcher::remove(Chosen chosen) {
    Entries removed;  // goes last: what their functions hold may remove more
    // Stable, because listeners of equal priority hear in the order of entries.
    const auto kept = std::stable_partition(entries.begin(), entries.end(), [&](const auto& e) { return !chosen(*e); });
    removed.assign(std::make_move_iterator(kept), std::make_move_iterator(entries.end()));
    entries.erase(kept, entries.end());
    // Tells a dispatch under way to skip the entry, which its snapshot still holds.
    for (const auto& entry : removed) entry->registered = false;
}

void EventDispatcher::removeListener(EventListener* listener) {
    remove([=](const Entry& entry) { return entry.listener == listener; });
}

void EventDispatcher::removeListenersOf(Node* node) {
    // Every node that dies comes here, and hardly any has listeners.
    const auto isOfNode = [=](const auto& entry) { return entry->node == node; };
    // Fixed listeners without an owner have a null node too, so a null argument would match and
    // remove all of them.
    if (!node || std::none_of(entries.begin(), entries.end(), isOfNode)) return;
    remove([=](const Entry& entry) { return entry.node == node; });
}

// Nothing is sorted here, because hearers sorts anew for each event. An unknown listener changes
// nothing.
void EventDispatcher::setPriority(EventListener* listener, int priority) {
    for (const auto& entry : entries) {
        if (entry->listener != listener) continue;
        ENGINE_ASSERT(entry->fixed, "the scene decides when its listeners hear");
        entry->priority = priority;
    }
}

// Order.

namespace {

// The way from the root to the node. Sorted, these ways are in the order in which the tree is drawn: children below 0,
// their parent, the other children.
std::vector<int> wayTo(Node* node) {
    // This 0 ends up last after the reversal and stands for the node itself, between its negative
    // and its positive children. For three children of the root with z orders -1, 0 and 1 the ways
    // are {-3, 0}, {2, 0} and {3, 0}; the root's own {0} sorts after the first and before the
    // others.
    std::vector<int> way{0};
    for (Node* parent = node->getParent(); parent; node = parent, parent = node->getParent()) {
        // An index tells the drawing order only once the children are sorted.
        parent->sortAllChildren();
        const RefVector<Node>& children = parent->getChildren();
        const int index = children.getIndex(node);
        way.push_back(node->getLocalZOrder() < 0 ? index - static_cast<int>(children.size()) : index + 1);
    }
    std::reverse(way.begin(), way.end());
    return way;
}

}  // namespace

// Gathers three groups and joins them. Registered in the order 3, -1, a scene listener, 0, -5,
// they come out as -5, -1, the scene listener, 0, 3.
template <class Listener, class Chosen>
EventDispatcher::Entries EventDispatcher::hearers(Chosen chosen) const {
    Entries before, after;
    std::vector<std::pair<std::vector<int>, std::shared_ptr<Entry>>> scene;
    for (const auto& entry : entries) {
        const auto* listener = dynamic_cast<const Listener*>(entry->listener.get());
        if (!listener || !chosen(*listener)) continue;
        if (entry->fixed) {
            (entry->priority < 0 ? before : after).push_back(entry);
        } else if (entry->node->isRunning()) {
            // The way is worked out once and kept beside the entry, so that sorting need not walk
            // the tree for each comparison. The node is not null: addSceneListener refuses that.
            scene.emplace_back(wayTo(entry->node), entry);
        }
    }
    const auto byPriority = [](const auto& a, const auto& b) { return a->priority < b->priority; };
    std::stable_sort(before.begin(), before.end(), byPriority);
    std::stable_sort(after.begin(), after.end(), byPriority);
    // Descending, since what is drawn last lies in front and hears first. Listeners of one node
    // have equal ways and stay in order of registration.
    std::stable_sort(scene.begin(), scene.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    for (const auto& [way, entry] : scene) before.push_back(entry);
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

// Dispatch. A call may remove anything, also the listener and the node it is made for, and may dispatch again.

template <class Listener, class Call>
void EventDispatcher::tell(const Entries& heard, Event* event, Call call) {
    for (const auto& entry : heard) {
        if (event->stopped) return;
        // This check must precede the use of entry->node: the node of an unregistered entry may be
        // dead.
        if (!entry->registered || !entry->listener->isEnabled()) continue;
        if (!entry->fixed && !entry->node->isRunning()) continue;
        // Keeps the node alive during the call, even if the listener takes it out of the tree.
        const RefPtr<Node> node(entry->node);
        // The former target is put back after the call, for a listener that dispatches the same
        // event again from within.
        Node* outer = std::exchange(event->currentTarget, node);
        call(*static_cast<Listener*>(entry->listener.get()), *entry);
        event->currentTarget = outer;
    }
}

void EventDispatcher::dispatchEvent(Event* event) {
    ENGINE_ASSERT(event, "no event to dispatch");
    if (!event) return;
    // A listener may drop the last other reference while the event is under way.
    const RefPtr<Event> kept(event);
    event->stopped = false;
    // Custom events do not ask for enabled, and their name must match exactly.
    if (const auto* custom = dynamic_cast<EventCustom*>(event)) {
        const auto heard = hearers<CustomListener>([&](const CustomListener& l) { return l.name == custom->name; });
        tell<CustomListener>(heard, event, [&](const CustomListener& listener, const Entry&) {
            if (listener.onEvent) listener.onEvent(event);
        });
    } else if (auto* touch = dynamic_cast<EventTouch*>(event)) {
        dispatchTouches(touch);
    } else if (const auto* key = dynamic_cast<EventKey*>(event)) {
        if (!enabled) return;
        cancelLostTouches();
        const auto heard = hearers<KeyListener>([](const KeyListener&) { return true; });
        tell<KeyListener>(heard, event, [&](const KeyListener& listener, const Entry&) {
            // A copy, because the listener may assign itself another function while this one runs.
            // The same goes for the touch functions below.
            const auto function = key->pressed ? listener.onKeyPressed : listener.onKeyReleased;
            if (function) function(key->key, event);
        });
    }
}

void EventDispatcher::dispatchCustomEvent(const std::string& name) {
    const auto event = RefPtr<EventCustom>::adopt(new EventCustom(name));
    dispatchEvent(event);
}

void EventDispatcher::dispatchTouches(EventTouch* event) {
    RefVector<Touch> touches;
    for (Touch* touch : event->getTouches()) touches.pushBack(touch);
    const EventTouch::Code code = event->getEventCode();
    if (!enabled) {
        // A dropped beginning or move leaves nothing to make up for, but the end of a claimed
        // touch does. The claim itself stays, so that the later cancel finds its listener.
        if (code == EventTouch::began || code == EventTouch::moved) return;
        for (Touch* touch : touches) {
            const bool claimed = std::any_of(entries.begin(), entries.end(), [&](const auto& entry) {
                const auto* listener = dynamic_cast<TouchListener*>(entry->listener.get());
                return listener && listener->claims(touch->getID());
            });
            if (claimed) lostEnds.push_back(touch->getID());
        }
        return;
    }
    // Comes before hearers, so that listeners added or removed during the cancelling count in the
    // snapshot.
    cancelLostTouches();

    // Only those who claimed a touch hear more of it.
    const Entries heard = hearers<TouchListener>(
        [&](const TouchListener& listener) { return code == EventTouch::began || !listener.claimed.empty(); });
    if (touches.size() == 1) return dispatchTouch(event, touches.at(0), heard);
    for (Touch* touch : touches) {
        // Each touch gets an event of its own: swallowing one must not hide the others from later
        // listeners.
        const auto single = RefPtr<EventTouch>::adopt(new EventTouch);
        single->setEventCode(code);
        single->setTouches({touch});
        dispatchTouch(single, touch, heard);
    }
}

void EventDispatcher::dispatchTouch(EventTouch* event, Touch* touch, const Entries& heard) {
    const int id = touch->getID();
    const EventTouch::Code code = event->getEventCode();
    hooks().beforeTouch(this);
    if (code == EventTouch::began) {
        // Goes through entries and not heard, because hearers leaves out a listener whose node is
        // not running, and that one may still hold the id. It would then hear the moves of a touch
        // it never claimed.
        for (const auto& entry : entries) {  // the end of an earlier touch may never have come
            if (auto* listener = dynamic_cast<TouchListener*>(entry->listener.get())) listener->drop(id);
        }
        tell<TouchListener>(heard, event, [&](TouchListener& listener, const Entry& entry) {
            const auto function = listener.onTouchBegan;
            // A listener that was removed during its own call gets no claim, even if it returned
            // true.
            if (!function || !function(touch, event) || !entry.registered) return;
            listener.claimed.push_back(id);
            if (listener.swallowTouches) event->stopPropagation();
        });
    } else {
        const bool last = code != EventTouch::moved;
        Entries claimers;
        for (const auto& entry : heard) {
            auto* listener = static_cast<TouchListener*>(entry->listener.get());
            if (!listener->claims(id)) continue;
            claimers.push_back(entry);
            // Dropped for all claimers before the first call, so that a call which begins a new
            // touch with the same id does not lose the new claim. Disabled listeners lose the id
            // here as well, though tell skips them.
            if (last) listener->drop(id);
        }
        tell<TouchListener>(claimers, event, [&](TouchListener& listener, const Entry&) {
            // An earlier call may have ended this touch in a nested dispatch, and no move may
            // follow that. For an end the ids are already dropped, so the claim is not asked for.
            if (!last && !listener.claims(id)) return;
            const auto function = code == EventTouch::moved   ? listener.onTouchMoved
                                  : code == EventTouch::ended ? listener.onTouchEnded
                                                              : listener.onTouchCancelled;
            if (function) function(touch, event);
        });
    }
    hooks().afterTouch(this);
}

void EventDispatcher::cancelLostTouches() {
    if (lostEnds.empty()) return;
    const auto event = RefPtr<EventTouch>::adopt(new EventTouch);
    event->setEventCode(EventTouch::cancelled);
    std::vector<Touch*> touches;
    // The list is emptied first: dispatchTouches calls this method again and must find nothing
    // left, or the two would call each other without end.
    for (const int id : std::exchange(lostEnds, {})) {
        touches.push_back(Touch::create());
        // Off the screen: whoever takes this for any other end must not click where the finger was long ago.
        touches.back()->setTouchInfo(id, -1e6f, -1e6f);
    }
    event->setTouches(touches);
    dispatchTouches(event);
}

}  // namespace engine
