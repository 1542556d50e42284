#pragma once

#include "QK/AMF/Amf.h"

// A copy of a request that may be printed: without the session's "key", and with whatever identifies the device
// masked, at any depth. Logs are uploaded, and the device's id is the only proof of its account.
// Only reads the request, which another thread may be encoding.
Amf forLog(const Amf& request);
