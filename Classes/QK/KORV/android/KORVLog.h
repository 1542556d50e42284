#pragma once

namespace korv {

// A line on the channel "KORV". One of 512 characters or more is dropped, not cut.
void KORVLOG(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace korv
