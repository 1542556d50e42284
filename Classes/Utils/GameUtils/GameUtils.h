#pragma once

#include <functional>
#include <string>
#include <vector>

#include "QK/QKFile/LocalFolders.h"
#include "engine/Geometry.h"

class Amf;

// What the subscription adds to the money that a player earns: 1.2 is 20 % more, 1 is nothing.
struct MoneyMultiplier {
    float subscriptionMod = 1;
};

// An amount in three parts that add up to it.
struct MoneySplit {
    int base;              // without bonuses, or the price after a discount
    int eventPart;         // what an event adds, or the discount
    int subscriptionPart;  // what the subscription adds
};

// 1 to 1000000000, from the system's random device: for identities that must differ, not for secrets or the battle.
int wrand();

// The helpers that the whole game shares, for the main thread. Those that need the screen are in Utils/Screen.
namespace GameUtils {

// --- chance. The pseudo-random sequence is the same in every run of the game.

extern int pseudoRandomBase;        // where the sequence stands
int getPseudoRandom(int a, int b);  // both ends can come out
// An index with the chance of its weight; a weight below 1 has none. 0 when there is nothing to choose.
int getRandomIndexInArrayOfWeight(const std::vector<int>& weights, bool usePseudoRandom);

// --- money

MoneySplit splitMoney(int amount, float eventMod, const MoneyMultiplier& multiplier);
MoneySplit splitMoneyWithDiscount(int amount, int discount, const MoneyMultiplier& multiplier);

// --- numbers in texts: the one that a text begins with; 0 when there is none, or it doesn't fit

float stofSafe(const std::string& text);
int stoiSafe(const std::string& text);

// --- files

// One file of a zip archive that lies in memory, by its full name. The caller frees the result; null and size 0 when it
// can't be read.
void* getDataFromMemoryZip(const void* archive, int size, const std::string& name, int* outSize);

// --- the device

bool isTestDevice();                          // one of the staff's
extern std::vector<std::string> testDevices;  // their unique identifiers, as the build names them
bool canOpenURL(const std::string& url);
void setScreenOn(bool on);  // keeps the screen from going dark
bool hasGoogleAccount();
int getFreeDiskSpace();
void closeApplication();
void nativePrint(const std::string& text);  // to the log
const std::string& getEditorSign();         // in the paths of all files of the graphics editor

// Not on this platform:
inline int getMemoryUsage() { return 0; }
inline bool showNativeRateApp() { return false; }
inline bool showRateAppIfNeed() { return false; }
inline std::string getStringFromNativeModalAlert(const std::string&) { return ""; }
inline void startAndroidNdkProfiler() {}
inline void stopAndroidNdkProfiler() {}
inline bool isIPhoneX() { return false; }
inline void missContentFileNotify(const std::string&) {}

// --- reports

// The log file whose path a setting holds, as the server takes it: still enciphered, and of a long one only the last
// 100 kB. "" when there is nothing to send.
std::string getEncryptedCuttedPrevSessionLog(const std::string& setting);
void sendMemoryWarningToServer(const std::string& deviceModel);  // once per run
extern bool memoryWarningWasSend;
// Sends a request of the client API, which sets it at start; until then there is nobody to report to.
extern std::function<void(const std::string& action, const Amf& params, const std::string& mode, bool flag)>
    clientApiRequest;
extern int (*currentUserId)();                                // set with it
std::string getErrorPhrasesLanguage();                        // "ru" or "en"
std::string serverNameFromServerUrl(const std::string& url);  // "pre", "test" or "release"

// --- movement and rotation: degrees, clockwise

float movement_0_1_WithUniformAccelerationAndDeceleration(float t);  // eases in and out between 0 and 1
float angleTo(engine::Vec3 from, engine::Vec3 to);                   // turns a picture that points down towards a place
float angleToRange_minus180_plus180(float angle);                    // takes off one turn at most
engine::Vec2 getProjectedPointOnLineFast(engine::Vec2 point, engine::Vec2 a, engine::Vec2 b);
engine::Vec3 rotation3DFromQuaternion(const engine::Quaternion& rotation);  // no exact inverse of the next one
engine::Quaternion quaternionFromRotation3D(const engine::Vec3& rotation);
engine::Quaternion rotationFromVectorToVector(engine::Vec3 from, engine::Vec3 to);  // the shortest way

// --- matrices

bool isMatZero(const engine::Mat4& matrix);  // both compare bytes: -0 is not 0
bool isMatEquals(const engine::Mat4& a, const engine::Mat4& b);
engine::Mat4 lerpMat(const engine::Mat4& a, const engine::Mat4& b, float t);  // the movement is scaled as well

}  // namespace GameUtils
