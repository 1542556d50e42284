#pragma once

#include <optional>
#include <string>

#include "QK/AMF/Amf.h"

struct sqlite3;

namespace demo {

// All that outlives the server's process, in one SQLite file: the users, their sessions and their last answers.
// For one thread at a time. Whatever fails throws a std::runtime_error.
class Store {
public:
    static constexpr int answersKept = 4096;  // of a session; far more than a client leaves unconfirmed

    // What a user's last login was given.
    struct Session {
        std::string key;      // proves the user to the game server
        std::string channel;  // names him in the URL of the long-poll channel
    };

    // What is changed while it lives is kept whole by commit(), or not at all.
    class Transaction {
    public:
        explicit Transaction(Store& store);
        ~Transaction();
        Transaction(const Transaction&) = delete;
        Transaction& operator=(const Transaction&) = delete;

        void commit();

    private:
        sqlite3* db;  // the store's; null once committed
    };

    explicit Store(const std::string& file);  // made when it is missing
    ~Store();
    Store(const Store&) = delete;
    Store& operator=(const Store&) = delete;

    // Ids begin at 1.
    int addUser(const std::string& identity);
    std::optional<int> userOfIdentity(const std::string& identity);
    std::optional<int> userOfChannel(const std::string& channel);
    std::optional<int> userOfKey(const std::string& key);

    void startSession(int userId, const Session& session);  // forgets the answers of the one before

    std::optional<Amf> answer(int userId, const std::string& uniqid);
    void keepAnswer(int userId, const std::string& uniqid, const Amf& answer);

    // A user's record under his id, and under `world` the one that belongs to nobody. Empty until it is set.
    static constexpr int world = 0;
    Amf record(int id);
    void setRecord(int id, const Amf& record);

private:
    sqlite3* db = nullptr;
};

}  // namespace demo
