#pragma once

#include <string>

// What one successful login tells about the session. A plain value; DataHolder keeps the latest.
struct AuthParams {
    // How to reach the game server.
    struct ConnectParams {
        std::string host;
        std::string port;
        double socketTimeout = 0;          // seconds that the socket has before HTTP is tried beside it
        std::string httpUrl;               // of the long-poll channel
        bool httpFallback = true;          // a failed socket waits for the HTTP attempt
        bool zipEnabled = false;           // frames are compressed, both ways
        int mode = 0;                      // only reported, with the connection's statistics
        bool enableClientProfile = false;  // those statistics are wanted
    };

    ConnectParams connectParams;
    std::string contentUrl;      // base of the admin-data files
    std::string serverUrl;       // base of the client API
    std::string buildTimestamp;  // changes with the admin data
    std::string cid;             // the user's id, in decimal
    std::string eid;
    std::string key;  // proves the session to the game server: never logged
    bool enableAmfsGzipping = false;
    std::string configUrl;  // of the list of admin-data files
    std::string chatWsHost;
    std::string chatLpHost;
    std::string fightLogUrl;
    int mobileBankAbTest = 0;
    int abSkillNewStart = 0;
    bool downloadQueueEnabled = false;
    bool stacktraceLog = false;
    bool uploadMD5Errors = false;
    int uploadMD5ErrorsThresholdSize = -1;
};
