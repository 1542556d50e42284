/*
 * Builds one nested request twice, with its secrets and in the form the log should show, and
 * compares the bytes of forLog's result with the latter.
 */
#include "Network/ForLog.h"

#include <gtest/gtest.h>

namespace {

using Members = std::map<std::string, Amf>;

// The secrets sit at the top, two levels down and in a list item; "keys" differs from "key" by one
// letter and has to stay.
Amf requestWith(const Amf& secret, bool withKey) {
    Members mob{{"device_id", secret}, {"unique_user_key", secret}, {"idfa", secret}, {"keys", 3}};
    if (withKey) mob["key"] = "session";
    Amf request = Members{{"rc", "auth"}, {"deviceId", secret}, {"auth", Members{{"mob", mob}}}};
    request.add(mob);
    request.add(2.5);
    if (withKey) request["key"] = "session";
    return request;
}

TEST(ForLog, HidesTheSecretsAtAnyDepthAndKeepsTheRest) {
    for (const Amf& secret : {Amf("device"), Amf(17), Amf(Members{{"inner", "device"}})}) {
        const Amf request = requestWith(secret, true);
        const std::string before = request.serializeAmf();
        EXPECT_EQ(forLog(request).serializeAmf(), requestWith("***", false).serializeAmf());
        // Masking must not reach the caller's own request, not even its nested members.
        EXPECT_EQ(request.serializeAmf(), before);
    }
    EXPECT_EQ(forLog("text").toStr(), "text");
    EXPECT_TRUE(forLog(Amf()).isUndef());
}

}  // namespace
