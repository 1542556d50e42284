/*
 * Keeps users, records and recent answers in SQLite. Rows are read and written through query(),
 * which prepares, binds, steps once and finalizes; records and answers are stored as serialized
 * AMF, and asValue() decodes them. startSession() replaces a user's key and channel and clears his
 * answers, keepAnswer() then adds to them, and answer() finds one again by its uniqid. A
 * Transaction around several calls makes them one change.
 */
#include "server/Store.h"

#include <sqlite3.h>

#include <memory>
#include <stdexcept>

namespace demo {
namespace {

// With a write-ahead log a commit waits for no disk, and still survives the process.
const char* const schema = R"(
    PRAGMA busy_timeout = 5000;
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    CREATE TABLE IF NOT EXISTS users (
        id INTEGER PRIMARY KEY, identity BLOB NOT NULL UNIQUE, key BLOB UNIQUE, channel BLOB UNIQUE);
    CREATE TABLE IF NOT EXISTS records (id INTEGER PRIMARY KEY, record BLOB NOT NULL);
    CREATE TABLE IF NOT EXISTS answers (
        user INTEGER NOT NULL, number INTEGER NOT NULL, uniqid BLOB NOT NULL, answer BLOB NOT NULL,
        PRIMARY KEY (user, number), UNIQUE (user, uniqid));
)";

[[noreturn]] void fail(sqlite3* db) { throw std::runtime_error(std::string("database: ") + sqlite3_errmsg(db)); }

void execute(sqlite3* db, const char* sql) {
    if (sqlite3_exec(db, sql, nullptr, nullptr, nullptr) != SQLITE_OK) fail(db);
}

int bindValue(sqlite3_stmt* statement, int place, int number) { return sqlite3_bind_int(statement, place, number); }
// SQLITE_STATIC makes SQLite use the caller's bytes without a copy, so they must live until the
// statement is finalized. Arguments of query() do, temporaries included.
int bindValue(sqlite3_stmt* statement, int place, const std::string& bytes) {
    return sqlite3_bind_blob(statement, place, bytes.data(), int(bytes.size()), SQLITE_STATIC);
}

// Runs one statement, and gives the first column of its first row, if there is one.
template <class... Values>
std::optional<std::string> query(sqlite3* db, const char* sql, const Values&... values) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(db, sql, -1, &statement, nullptr) != SQLITE_OK) fail(db);
    // Finalizes the statement on each way out, also when fail() throws.
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> owner(statement, sqlite3_finalize);
    int place = 0;
    // The fold runs from left to right and stops at the first failure; SQLite counts places from
    // 1, hence the increment before use.
    if (((bindValue(statement, ++place, values) != SQLITE_OK) || ...)) fail(db);

    // A single step carries an INSERT, UPDATE or DELETE through to its end.
    const int result = sqlite3_step(statement);
    if (result == SQLITE_DONE) return std::nullopt;
    if (result != SQLITE_ROW) fail(db);
    // SQLite turns an INTEGER column into its decimal text here, so id 12 arrives as "12" and
    // asId() parses it. An empty blob gives a null pointer with length 0, which makes an empty
    // string.
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, 0));
    return std::string(bytes, bytes + sqlite3_column_bytes(statement, 0));
}

std::optional<int> asId(const std::optional<std::string>& column) {
    return column ? std::optional(std::stoi(*column)) : std::nullopt;
}

std::optional<Amf> asValue(const std::optional<std::string>& column) {
    if (!column) return std::nullopt;
    Amf value;
    if (value.decode(column->data(), int(column->size()), false) < 0) {
        throw std::runtime_error("database: a stored value is damaged");
    }
    return value;
}

}  // namespace

Store::Transaction::Transaction(Store& store) : db(store.db) { execute(db, "BEGIN"); }

Store::Transaction::~Transaction() {
    // A destructor must not throw, so the result is ignored. After commit() the pointer is null
    // and nothing is rolled back.
    if (db) sqlite3_exec(db, "ROLLBACK", nullptr, nullptr, nullptr);
}

void Store::Transaction::commit() {
    // If this throws, db is still set and the destructor rolls back.
    execute(db, "COMMIT");
    db = nullptr;
}

Store::Store(const std::string& file) {
    try {
        if (sqlite3_open(file.c_str(), &db) != SQLITE_OK) fail(db);
        execute(db, schema);
    } catch (const std::runtime_error& error) {
        // SQLite can hand out a handle even when opening fails, and the destructor does not run
        // for a constructor that throws.
        sqlite3_close(db);
        throw std::runtime_error(file + ": " + error.what());
    }
}

Store::~Store() { sqlite3_close(db); }

int Store::addUser(const std::string& identity) {
    // The identity is UNIQUE, so adding one that exists throws.
    query(db, "INSERT INTO users (identity) VALUES (?)", identity);
    return int(sqlite3_last_insert_rowid(db));
}

std::optional<int> Store::userOfIdentity(const std::string& identity) {
    return asId(query(db, "SELECT id FROM users WHERE identity = ?", identity));
}

std::optional<int> Store::userOfChannel(const std::string& channel) {
    return asId(query(db, "SELECT id FROM users WHERE channel = ?", channel));
}

std::optional<int> Store::userOfKey(const std::string& key) {
    return asId(query(db, "SELECT id FROM users WHERE key = ?", key));
}

void Store::startSession(int userId, const Session& session) {
    query(db, "UPDATE users SET key = ?, channel = ? WHERE id = ?", session.key, session.channel, userId);
    // A client that starts anew numbers its requests anew.
    query(db, "DELETE FROM answers WHERE user = ?", userId);
}

std::optional<Amf> Store::answer(int userId, const std::string& uniqid) {
    return asValue(query(db, "SELECT answer FROM answers WHERE user = ? AND uniqid = ?", userId, uniqid));
}

void Store::keepAnswer(int userId, const std::string& uniqid, const Amf& answer) {
    // Numbers run per user, one above his highest, from 1. The plain question marks after ?1
    // become places 2 and 3, for uniqid and answer.
    query(db, "INSERT INTO answers VALUES (?1, (SELECT IFNULL(MAX(number), 0) + 1 FROM answers WHERE user = ?1), ?, ?)",
          userId, uniqid, answer.serializeAmf());
    // Keeps the newest answersKept numbers: when the highest is 4097, 4097 - 4096 = 1, so number 1
    // goes and 2 to 4097 stay.
    query(db, "DELETE FROM answers WHERE user = ?1 AND number <= (SELECT MAX(number) FROM answers WHERE user = ?1) - ?",
          userId, answersKept);
}

Amf Store::record(int id) {
    return asValue(query(db, "SELECT record FROM records WHERE id = ?", id)).value_or(Amf(Amf::Array));
}

void Store::setRecord(int id, const Amf& record) {
    query(db, "REPLACE INTO records VALUES (?, ?)", id, record.serializeAmf());
}

}  // namespace demo
