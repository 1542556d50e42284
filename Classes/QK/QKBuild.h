#pragma once

// The number of this client build, as the servers know it.
constexpr const char* buildNumber = "151";
