#pragma once

#include <memory>
#include <string>

#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// The texts that players read, by their codes, from the admin-data section "phrases". A code without a text is its own
// text. Main thread only.
class QKStringsFromAmf : public QKSingleton<QKStringsFromAmf>, public UpdateStaticAmfProtocol {
public:
    QKStringsFromAmf();

    std::string getString(const std::string& code) const;

    void updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) override;
    void init(std::shared_ptr<const Amf> phrases);
    void clearBuffer();
    void loadErrorPhrases() {}  // they come with all the others

private:
    bool _inited = false;
    std::shared_ptr<const Amf> _phrases;  // code -> {"title": text}
};
