#pragma once

#include <map>
#include <string>

#include "Common/Numbers.h"
#include "QK/AMF/Amf.h"

// Ways to walk over admin data and user data. Unlike the value's own, they leave a value of a wrong type as it is.

// use(name, value) for the elements by name, in the order of the names' bytes: "10" comes before "9".
template <class Use>
void forEachKeyed(const Amf& record, Use use) {
    if (!record.isArray()) return;
    for (const auto& entry : record) use(entry.first, entry.second);
}

// use(id, value) for the elements whose name is a number; the others are passed over.
template <class Use>
void forEachNumbered(const Amf& record, Use use) {
    forEachKeyed(record, [&](const std::string& name, const Amf& value) {
        int id = 0;
        if (readInt(name, &id)) use(id, value);
    });
}

// The number in an element's name; 0 when there is none, or it doesn't fit.
inline int idOrZero(const std::string& name) {
    int id = 0;
    return readInt(name, &id) ? id : 0;
}

// The elements by index. A list that has only names is as long as their number, and all undefined.
template <class Use>
void forEachByIndex(const Amf& list, Use use) {
    for (int index = 0; index < list.size(); ++index) use(list[index]);
}

// How admin data gives lists: elements by index, or by name in order of the names, which then mean nothing.
template <class Use>
void forEachInAdminList(const Amf& list, Use use) {
    if (!list.isArray()) return;
    if (list.size() == list.assocSize()) {
        for (const auto& entry : list) use(entry.second);
    } else {
        for (const Amf& element : list.vecValue()) use(element);
    }
}

// The articles of a section by their own ids; of equal ids the first stays. A map, so that every device walks over them
// in the same order.
template <class Article>
std::map<int, Article> readArticles(const Amf& section, int Article::*idField = &Article::id) {
    std::map<int, Article> articles;
    forEachInAdminList(section, [&](const Amf& record) {
        Article article(record);
        const int id = article.*idField;
        articles.emplace(id, std::move(article));
    });
    return articles;
}

// The article with that id, or the empty one.
template <class Articles, class Article>
const Article& findArticle(const Articles& articles, int id, const Article& empty) {
    const auto found = articles.find(id);
    return found == articles.end() ? empty : found->second;
}

// Numbers by id or by name, where no entry means 0.
template <class Key, class Number>
Number valueOrZero(const std::map<Key, Number>& values, const Key& key) {
    const auto found = values.find(key);
    return found == values.end() ? 0 : found->second;
}
template <class Key>
void addTo(std::map<Key, int>& values, const Key& key, int amount) {
    int& value = values[key];
    value = wrappingSum(value, amount);
}

// The article at a position in the order of ids, for those who want any one of them.
template <class Article>
const Article& articleForOrder(const std::map<int, Article>& articles, int position, const Article& empty) {
    auto at = articles.begin();
    for (; position > 0 && at != articles.end(); --position) ++at;
    return at == articles.end() ? empty : at->second;
}
