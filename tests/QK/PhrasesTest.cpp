/*
 * Looks up phrases before, between and after deliveries of static data, which reach the phrase
 * store through the observer list as they would in the program. Whatever is wrong with an entry,
 * the lookup must return the code itself.
 */
#include <gtest/gtest.h>

#include "QK/AMF/Amf.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/Observer/Observer.h"
#include "QK/QKSettings.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

namespace {

void deliver(const char* name, const std::shared_ptr<const Amf>& section) {
    Observer<UpdateStaticAmfProtocol>::notify(nullptr, &UpdateStaticAmfProtocol::updateAdminAmf, name, section);
}

std::string phrase(const char* code) { return QKStringsFromAmf::instance()->getString(code); }

}  // namespace

TEST(QKStringsFromAmf, ACodeWithoutATextIsItsOwnText) {
    const WritableFolder folder;
    ExpectedAsserts asserts;
    EXPECT_EQ(phrase("hour_short"), "hour_short");
    const auto phrases = std::make_shared<Amf>(Amf::Array);
    (*phrases)["hour_short"]["title"] = "h";
    (*phrases)["empty"]["title"] = "";
    (*phrases)["number"]["title"] = 5;
    (*phrases)["other"]["text"] = "x";
    (*phrases)["plain"] = "x";
    // The section name is matched by case, so this delivery is ignored and both lookups so far
    // assert.
    deliver("Phrases", phrases);
    EXPECT_EQ(phrase("hour_short"), "hour_short");
    EXPECT_EQ(asserts.take(), std::vector<std::string>(2, "QKTRans (QKStringsFromAmf) is not inited!"));

    deliver("phrases", phrases);
    EXPECT_EQ(phrase("hour_short"), "h");
    EXPECT_EQ(phrase("number"), "5");
    for (const char* code : {"empty", "other", "plain", "missing", ""}) EXPECT_EQ(phrase(code), code);

    // With this setting the code wins over an existing text. It is switched off again because the
    // settings are shared by the whole process.
    QKSettings::instance()->setBool(true, "ShowPhrasesCodes");
    EXPECT_EQ(phrase("hour_short"), "hour_short");
    QKSettings::instance()->setBool(false, "ShowPhrasesCodes");

    // A section that isn't a dictionary leaves none of the earlier phrases in use.
    deliver("phrases", std::make_shared<Amf>("no dictionary"));
    EXPECT_EQ(phrase("hour_short"), "hour_short");
}
