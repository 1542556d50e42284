/*
 * Routes a delivered section to the setter registered under its name. Constructing a DataHolder
 * fills the table through its helper members, then subscribes the object to deliveries; a name
 * without a setter is ignored.
 */
#include "Network/AdminDataLoader/DataHolder.h"

#include <unordered_map>

#include "QK/Observer/Observer.h"
#include "QK/QKString.h"

namespace {

using Setter = void (*)(const DataHolder::Section&);

// By the section's name in lower case.
std::unordered_map<std::string, Setter>& sectionSetters() {
    // Made on first use, so it exists before the first helper writes to it.
    static std::unordered_map<std::string, Setter> setters;
    return setters;
}

}  // namespace

DataHolder::AddToDataHolderHelper::AddToDataHolderHelper(const std::string& name, Setter setter) {
    sectionSetters()[lowerCase(name)] = setter;
}

DataHolder::DataHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

DataHolder::~DataHolder() { QK_ASSERT(false, "This impossible!"); }

void DataHolder::updateAdminAmf(const std::string& name, const Section& section) {
    const auto setter = sectionSetters().find(lowerCase(name));
    if (setter != sectionSetters().end()) setter->second(section);
}
