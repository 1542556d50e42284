#pragma once

#include <memory>
#include <vector>

#include "QK/Noncopyable.h"

class UrlLoadObject;

// Base of whoever owns downloads. It lists them, so that none calls back an owner that is done with it, or gone.
// Main thread only.
class UrlLoaderProtocol : public virtual Noncopyable {
public:
    virtual ~UrlLoaderProtocol();

    void urlLoaderObjectFinished(UrlLoadObject* load);  // cuts it off; may be called from the load's own callback

    // In the order of their creation. A finished one leaves an empty slot.
    std::vector<std::shared_ptr<UrlLoadObject>> loadObjects;
};
