/*
 * Holds the settings as one Amf value in memory, loaded from QKSettings.bin when the single
 * instance is made. Getters read that value; setters and removeObject() change it and write the
 * whole of it back to the file at once, so frequent changes cost a file write each. One lock
 * guards the value, and it must be recursive because the changing methods call saveSettings()
 * while they hold it.
 */
#include "QK/QKSettings.h"

#include "QK/QKFile/LocalFolders.h"
#include "engine/Files.h"

namespace {

using Lock = std::lock_guard<std::recursive_mutex>;

std::string filePath() { return engine::FileUtils::getInstance()->getWritablePath() + "QKSettings.bin"; }

}  // namespace

QKSettings* QKSettings::_instance = nullptr;

QKSettings* QKSettings::instance() {
    // Threads that come first together wait until one of them has built the object, which includes
    // loading the file.
    static std::once_flag made;
    std::call_once(made, [] { _instance = new QKSettings(); });
    return _instance;
}

QKSettings::QKSettings() : _data(Amf::Array) { loadSettings(); }

// The public setters below instantiate this for their types, so it can stay in this file.
template <class Value>
void QKSettings::set(const Value& value, const std::string& key) {
    Lock hold(_lock);
    _data[key] = value;
    saveSettings();
}

void QKSettings::setInt(int value, const std::string& key) { set(value, key); }
// Widening a float to double is exact, so the cast loses nothing.
void QKSettings::setFloat(float value, const std::string& key) { set(static_cast<double>(value), key); }
void QKSettings::setDouble(double value, const std::string& key) { set(value, key); }
void QKSettings::setString(const std::string& value, const std::string& key) { set(value, key); }
void QKSettings::setBool(bool value, const std::string& key) { set(value, key); }
void QKSettings::setArray(const Amf& value, const std::string& key) { set(value, key); }
void QKSettings::setData(const Amf::Bytes& value, const std::string& key) { set(value, key); }

void QKSettings::setDate(long value, const std::string& key) {
    Amf::Bytes bytes(4);
    // Lowest byte first, whatever the machine's byte order: 0x01020304 is stored as 4, 3, 2, 1.
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<unsigned char>(static_cast<uint32_t>(value) >> (8 * i));
    set(bytes, key);
}

const Amf& QKSettings::arrayForKey(const std::string& key) const {
    Lock hold(_lock);
    return _data[key];
}

int QKSettings::intForKey(const std::string& key) const {
    Lock hold(_lock);
    return _data[key].intValue();
}

// Takes no lock of its own, as doubleForKey() holds it while reading.
float QKSettings::floatForKey(const std::string& key) const { return static_cast<float>(doubleForKey(key)); }

double QKSettings::doubleForKey(const std::string& key) const {
    Lock hold(_lock);
    return _data[key].doubleValue();
}

std::string QKSettings::stringForKey(const std::string& key) const {
    Lock hold(_lock);
    return _data[key].stringValue();
}

bool QKSettings::boolForKey(const std::string& key) const { return intForKey(key) != 0; }

// Saves nothing: a change made through the reference reaches the file with the next setter,
// removeObject() or saveSettings().
Amf& QKSettings::objectForKey(const std::string& key) {
    Lock hold(_lock);
    return _data[key];
}

const Amf::Bytes& QKSettings::dataForKey(const std::string& key) const {
    Lock hold(_lock);
    return _data[key].byteArray();
}

long QKSettings::dateForKey(const std::string&) const { return 0; }

bool QKSettings::isSet(const std::string& key) const {
    Lock hold(_lock);
    return _data.isSet(key);
}

void QKSettings::removeObject(const std::string& key) {
    Lock hold(_lock);
    _data.unset(key);
    saveSettings();
}

bool QKSettings::loadSettings() {
    Lock hold(_lock);
    const std::string path = filePath();
    // No file, as on a first start, counts as success with empty settings.
    if (!engine::FileUtils::getInstance()->isFileExist(path)) {
        _data.undef();  // the first access makes it a dictionary
        return true;
    }
    const engine::Data file = engine::FileUtils::getInstance()->getDataFromFile(path);
    _data.decode(file.bytes.data(), static_cast<int>(file.bytes.size()), false);
    return !file.bytes.empty();
}

bool QKSettings::saveSettings() {
    Lock hold(_lock);
    const std::string path = filePath();
    const bool saved = _data.save(path);
    GameUtils::disableBackupToIcloud(path);
    // The result is that of the save alone; the call before it runs after a failed save too.
    return saved;
}
