/*
 * Answers text lookups from the phrases section it received last. The observer list hands sections
 * to updateAdminAmf, and init keeps a shared pointer to the right one.
 */
#include "QK/Localization/QKStringsFromAmf.h"

#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKSettings.h"

QKStringsFromAmf::QKStringsFromAmf() { Observer<UpdateStaticAmfProtocol>::add(this); }

std::string QKStringsFromAmf::getString(const std::string& code) const {
    QK_ASSERT(_inited, "QKTRans (QKStringsFromAmf) is not inited!");
    // The server lets translators see the codes.
    if (!_phrases || QKSettings::instance()->boolForKey("ShowPhrasesCodes")) return code;
    const std::string text = _phrases->at(code).getString("title", "");
    // An empty title counts as missing, so the caller shows the code and not a blank.
    return text.empty() ? code : text;
}

void QKStringsFromAmf::updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) {
    if (name == "phrases") init(section);
}

void QKStringsFromAmf::init(std::shared_ptr<const Amf> phrases) {
    _phrases = std::move(phrases);
    _inited = true;
}

void QKStringsFromAmf::clearBuffer() {
    _phrases.reset();
    _inited = false;
}
