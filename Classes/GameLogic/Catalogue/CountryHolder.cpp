/*
 * Keeps a table of countries by their code, filled record by record whenever the section
 * "countries" is delivered to the observer that the constructor registers. Lists and single
 * countries go out as copies, so what a caller holds isn't touched by a later delivery.
 */
#include "GameLogic/Catalogue/CountryHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

Country::Country(const Amf& record)
    : alpha2(record.at("alpha2").stringValue()),
      title(record.at("title").stringValue()),
      worldwide(record.at("worldwide").intValue() != 0) {}

CountryHolder::CountryHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void CountryHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section != "countries") return;
    forEachKeyed(*data, [&](const std::string&, const Amf& record) {
        const Country country(record);
        countries[country.alpha2] = country;
        // A later record without the flag doesn't clear this, so the last country that came
        // flagged stays.
        if (country.worldwide) worldwideAlpha2 = country.alpha2;
    });
}

std::vector<std::string> CountryHolder::getCountryList() const {
    std::vector<std::string> codes;
    for (const auto& [code, country] : countries) codes.push_back(code);
    return codes;
}

Country CountryHolder::getCountryData(const std::string& code) const {
    const auto found = countries.find(code);
    return found == countries.end() ? Country() : found->second;
}
