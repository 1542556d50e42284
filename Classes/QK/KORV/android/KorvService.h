#pragma once

#include <map>
#include <string>

namespace korv {

// Hears what the SDK has loaded, on the main thread. By itself it only logs.
class KorvServiceDelegate {
public:
    virtual ~KorvServiceDelegate() = default;

    virtual void loadServerDataDidFinished(std::string data);
    virtual void loadPromoBannersDidFinished(std::string data);
};

// The games-service SDK's analytics and reports. The arguments reach it as they are.
struct KorvService {
    using Params = std::map<std::string, std::string>;

    static void flurryEvent(const std::string& name);
    static void flurryEvent(const std::string& name, const Params& params);
    static void flurryEventStart(const std::string& name, const Params& params);
    static void flurryEventStop(const std::string& name, const Params& params);

    static void sendGAEvent(const std::string& category, const std::string& action, const std::string& label,
                            long long value);
    static void sendGAScreen(const std::string& name);
    static void sendGASocEvent(const std::string& network, const std::string& action, const std::string& target);
    static void sendGATimings(const std::string& category, long long time, const std::string& name,
                              const std::string& label);
    static void sendAFEvent(const std::string& name, const std::string& value);

    static void sendHandleException(const std::string& name);
    static void sendHandleException(const std::string& name, const std::string& details);
    static void markUserAsCheater(int first, int second);
    static void markUserAsCheater(int first, int second, const std::string& details);

    static KorvServiceDelegate* delegate;  // not owned
};

}  // namespace korv
