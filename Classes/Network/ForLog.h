#pragma once

#include <string>

#include "QK/AMF/Amf.h"

// A copy of a request that may be printed: without the session's "key", and with whatever identifies the device
// masked, at any depth. Logs are uploaded, and the device's id is the only proof of its account.
// Only reads the request, which another thread may be encoding.
Amf forLog(const Amf& request);

// The body of a failed transfer, as it may be printed: a text as it is, of anything else only the size. Bytes that
// nobody has decoded may hold those same secrets.
std::string rawBodyForLog(const std::string& body);
