/*
 * Clears a load's callbacks when it finishes or its owner goes, before the slot's reset() may
 * destroy it; other holders may remain.
 */
#include "Network/UrlLoader/UrlLoaderProtocol.h"

#include "Network/UrlLoader/UrlLoadObject.h"

UrlLoaderProtocol::~UrlLoaderProtocol() {
    for (const auto& load : loadObjects) {
        if (load) load->clearCallbacks();
    }
}

void UrlLoaderProtocol::urlLoaderObjectFinished(UrlLoadObject* load) {
    if (!load) return;
    for (auto& slot : loadObjects) {
        if (slot.get() != load) continue;
        load->clearCallbacks();
        slot.reset();
    }
}
