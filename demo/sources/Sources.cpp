/*
 * Reads JSON into Amf trees in two steps: rapidjson parses the whole text into a document, then
 * amfOf copies that tree node by node, calling itself for the children. A folder is read as one
 * tree with a branch for each file. Nothing is returned in part: the first file that fails ends
 * the whole read with its exception.
 */
#include "sources/Sources.h"

#include <rapidjson/document.h>
#include <rapidjson/error/en.h>

#include <fstream>
#include <iterator>
#include <stdexcept>

namespace demo {
namespace {

Amf amfOf(const rapidjson::Value& json) {
    if (json.IsBool()) return json.GetBool();
    // The order matters: 3 stays an int, while 3.0, or 3000000000, which doesn't fit an int, falls
    // through to double.
    if (json.IsInt()) return json.GetInt();
    if (json.IsNumber()) return json.GetDouble();
    if (json.IsString()) return json.GetString();
    // An object starts as Amf::Array, too, and gets its entries by key, so {} and [] give the same
    // value.
    Amf value(json.IsNull() ? Amf::Null : Amf::Array);
    if (json.IsArray()) {
        for (const rapidjson::Value& element : json.GetArray()) value.add(amfOf(element));
    } else if (json.IsObject()) {
        for (const auto& member : json.GetObject()) value[member.name.GetString()] = amfOf(member.value);
    }
    return value;
}

}  // namespace

Amf readJson(const std::filesystem::path& file) {
    std::ifstream stream(file);
    if (!stream) throw std::runtime_error(file.string() + ": can't be opened");
    const std::string text(std::istreambuf_iterator<char>(stream), {});
    rapidjson::Document document;
    // The flags admit what strict JSON forbids: comments, and a comma after the last element.
    document.Parse<rapidjson::kParseCommentsFlag | rapidjson::kParseTrailingCommasFlag>(text.c_str());
    if (document.HasParseError()) {
        throw std::runtime_error(file.string() + ": " + rapidjson::GetParseError_En(document.GetParseError()) +
                                 " at byte " + std::to_string(document.GetErrorOffset()));
    }
    return amfOf(document);
}

Amf readJsonFolder(const std::filesystem::path& folder) {
    Amf files(Amf::Array);
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().extension() == ".json") files[entry.path().stem().string()] = readJson(entry.path());
    }
    return files;
}

}  // namespace demo
