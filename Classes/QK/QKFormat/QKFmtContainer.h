#pragma once

#include <fmt/args.h>

#include <string>

#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"

// Fills a format from a map of names: "Health +{hp}" with {{"hp", 25}} is "Health +25". Placeholders without a name
// take the entries in the map's own order. Errors are those of QKFmt; a map that is too large is reported and not used.
template <class Map>
std::string QKFmtContainer(fmt::string_view format, const Map& values) {
    constexpr size_t maxValues = 10;
    if (values.size() > maxValues) {
        qkAssertFailed("Classes/QK/QKFormat/QKFmt.h", __func__, 68, "too many args " + std::to_string(values.size()));
        return qkFormat(format, {});
    }
    fmt::dynamic_format_arg_store<fmt::format_context> arguments;
    for (const auto& [name, value] : values) arguments.push_back(fmt::arg(name.c_str(), value));
    return qkFormat(format, arguments);
}
