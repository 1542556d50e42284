#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/Files.h"

class Amf;

// From the bytes of section files to sections. Any thread may call it.
namespace SectionFiles {

using File = std::pair<std::string, engine::Data>;  // a section's name and its enciphered bytes
using Batch = std::unordered_map<std::string, engine::Data>;

// Shares them out in turn, the largest first, so that the batches take about equally long. There is at least one.
std::vector<Batch> deal(std::vector<File> files, long batchCount);

std::shared_ptr<const Amf> parse(const engine::Data& file);  // null when it doesn't decode

}  // namespace SectionFiles
