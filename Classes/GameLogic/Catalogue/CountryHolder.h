#pragma once

#include <map>
#include <string>
#include <vector>

#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

struct Country {
    Country() = default;
    explicit Country(const Amf& record);

    std::string alpha2;  // its code of two letters
    std::string title;
    bool worldwide = false;
};

// The countries, from the section "countries". Unlike other catalogues it keeps what earlier deliveries brought, and
// nobody makes it at the start: it knows only the deliveries after its first use.
class CountryHolder : public QKSingleton<CountryHolder>, public UpdateStaticAmfProtocol {
public:
    CountryHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    std::vector<std::string> getCountryList() const;        // the codes, in order
    Country getCountryData(const std::string& code) const;  // an empty one for an unknown code
    std::string getCountryTitle(const std::string& code) const { return getCountryData(code).title; }
    const std::string& getWorldwideAlpha2() const { return worldwideAlpha2; }

private:
    std::map<std::string, Country> countries;  // by code
    std::string worldwideAlpha2;               // of the last worldwide country that came
};
