// Property lists come with downloaded atlases.

#include <cstddef>

#include "engine/Value.h"

using namespace engine;

namespace {

// Walks the whole tree and drops the results. Only a crash or a sanitizer report counts.
void read(const Value& value) {
    value.asInt();
    value.asString();
    rectFromString(value.asString());
    for (const Value& element : value.asVector()) read(element);
    for (const auto& entry : value.asMap()) read(entry.second);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::string start = "<plist><dict><key>a</key>";
    const std::string text(reinterpret_cast<const char*>(data), size);
    read(Value(parsePropertyList(text)));
    // Here the input stands where a value is expected, so it reaches the value parser without
    // having to contain the opening tags itself.
    read(Value(parsePropertyList(start + text + "</dict></plist>")));
    rectFromString(text);
    return 0;
}
