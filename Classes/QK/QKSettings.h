#pragma once

#include <mutex>
#include <string>

#include "QK/AMF/Amf.h"

// The device's own store of preferences and small stamps: one Amf dictionary in the file QKSettings.bin. Every change
// rewrites the file at once, so the store suits values that change rarely. Any thread may use it, but references that
// it hands out are for the main thread. It is never destroyed.
class QKSettings {
public:
    static QKSettings* instance();
    QKSettings();  // loads the file

    // The value comes first, then the key.
    void setInt(int value, const std::string& key);
    void setInteger(int value, const std::string& key) { setInt(value, key); }
    void setFloat(float value, const std::string& key);
    void setDouble(double value, const std::string& key);
    void setString(const std::string& value, const std::string& key);
    void setURL(const std::string& value, const std::string& key) { setString(value, key); }
    void setBool(bool value, const std::string& key);
    void setArray(const Amf& value, const std::string& key);
    void setObject(const Amf& value, const std::string& key) { setArray(value, key); }
    void setDictionary(const Amf& value, const std::string& key) { setArray(value, key); }
    void setData(const Amf::Bytes& value, const std::string& key);
    void setDate(long value, const std::string& key);

    // A missing key reads as 0, false, "" or undefined.
    int intForKey(const std::string& key) const;
    int integerForKey(const std::string& key) const { return intForKey(key); }
    float floatForKey(const std::string& key) const;
    double doubleForKey(const std::string& key) const;
    std::string stringForKey(const std::string& key) const;
    std::string URLForKey(const std::string& key) const { return stringForKey(key); }
    bool boolForKey(const std::string& key) const;
    const Amf& arrayForKey(const std::string& key) const;
    const Amf& dictionaryForKey(const std::string& key) const { return arrayForKey(key); }
    const Amf& mutableDictionaryForKey(const std::string& key) const { return arrayForKey(key); }
    Amf& objectForKey(const std::string& key);                   // adds a missing key, without writing the file
    const Amf::Bytes& dataForKey(const std::string& key) const;  // a value of another type loses its content
    long dateForKey(const std::string& key) const;               // always 0: dates are only ever stored

    bool isSet(const std::string& key) const;
    void removeObject(const std::string& key);

    bool loadSettings();
    bool saveSettings();

private:
    template <class Value>
    void set(const Value& value, const std::string& key);

    static QKSettings* _instance;

    mutable std::recursive_mutex _lock;  // even reading may write to an Amf
    Amf _data;
};
