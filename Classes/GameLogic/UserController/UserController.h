#pragma once

#include <memory>
#include <string>

#include "GameLogic/UserController/UserProtocol.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"

class BattlesController;
class BonusController;
class BusterController;
class HeroController;
class MapController;
class MoneyController;
class PerksController;
class SkillsController;
class TutorialController;

// The user: who he is, and the controllers of all that he has. His data enters the game here, so this must exist before
// the session is authorised. The controllers apply his requests at once; the server's next data has the last word.
// Main thread only.
class UserController : public QKSingleton<UserController>, public QKCallableProtocol, public ServerProtocol {
public:
    UserController();
    ~UserController() override;

    // Lets the login and the reports, which lie below us, set and read the user's id. Once, at the start.
    static void installHooks();

    void serverEvent(const std::string& code, const Amf& event) override;  // "userInfo" and "userInfoUpdate"
    void fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) override;

    virtual void updateUserData(const Amf& data);  // what it lacks stays as it is
    void resetControllers();

    void requestChangeGender(Gender chosen);  // once in a user's life

    // These outlast a full reset.
    int uid = 1;  // the login and the launcher set it, too
    std::string name = "User";
    Gender gender = Gender::NotChosen;
    int avatar = 0;
    bool isAdmin = false;
    std::string country;
    int timezoneOffset = 0;  // seconds from server time to his own
    int timezoneChangeTime = 0;

    // Never null, but a full reset replaces them: keep no pointer to one. Their constructors must not ask for us.
    std::unique_ptr<BattlesController> battlesController;
    std::unique_ptr<PerksController> perksController;
    std::unique_ptr<SkillsController> skillsController;
    std::unique_ptr<MapController> mapController;
    std::unique_ptr<MoneyController> moneyController;
    std::unique_ptr<BonusController> bonusController;
    std::unique_ptr<BusterController> busterController;
    std::unique_ptr<HeroController> heroController;
    std::unique_ptr<TutorialController> tutorialController;

private:
    void applyUserInfo(const Amf& info);
    void tellWhenSettled();
};
