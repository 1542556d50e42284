#include "Network/AdminDataLoader/DataHolder.h"

#include <map>

#include "QK/Observer/Observer.h"

DataHolder::DataHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

DataHolder::~DataHolder() { QK_ASSERT(false, "This impossible!"); }

void DataHolder::updateAdminAmf(const std::string& name, const Section& section) {
    static const std::map<std::string, void (*)(const Section&)> sectionSetters = {
        {"settings", StaticsetSettings}, {"moneytypes", StaticsetMoneyTypes}, {"gamesettings", StaticsetGameSettings}};

    std::string lowerName = name;
    for (char& letter : lowerName) {
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    }
    const auto setter = sectionSetters.find(lowerName);
    if (setter != sectionSetters.end()) setter->second(section);
}
