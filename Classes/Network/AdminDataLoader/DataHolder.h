#pragma once

#include <memory>
#include <string>

#include "Network/Authorization/AuthParams.h"
#include "QK/AMF/Amf.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// Keeps the sections of admin data that are read whole, and the result of the last login. Main thread only.
class DataHolder : public QKSingleton<DataHolder>, public UpdateStaticAmfProtocol {
public:
    using Section = std::shared_ptr<const Amf>;

    DataHolder();
    ~DataHolder() override;

    // Takes "Settings", "MoneyTypes" and "GameSettings", in any letter case.
    void updateAdminAmf(const std::string& name, const Section& section) override;

    static void StaticsetSettings(const Section& section) { instance()->settings = section; }
    static void StaticsetMoneyTypes(const Section& section) { instance()->moneyTypes = section; }
    static void StaticsetGameSettings(const Section& section) { instance()->gameSettings = section; }

    // Never null: an undefined value until the section has come. A reader may keep one past the next delivery.
    Section getSettings() const { return settings ? settings : emptyAmf; }
    Section getMoneyTypes() const { return moneyTypes ? moneyTypes : emptyAmf; }
    Section getGameSettings() const { return gameSettings ? gameSettings : emptyAmf; }

    AuthParams authParams;  // the launcher replaces it after each login

private:
    // Standing beside a member, it has the section of that name delivered to the setter.
    struct AddToDataHolderHelper {
        AddToDataHolderHelper(const std::string& name, void (*setter)(const Section&));
    };

    // Each is null until delivered.
    Section settings;
    AddToDataHolderHelper settingsHelper{"Settings", StaticsetSettings};
    Section moneyTypes;
    AddToDataHolderHelper moneyTypesHelper{"MoneyTypes", StaticsetMoneyTypes};
    Section gameSettings;
    AddToDataHolderHelper gameSettingsHelper{"GameSettings", StaticsetGameSettings};

    const Section emptyAmf = std::make_shared<const Amf>();
};
