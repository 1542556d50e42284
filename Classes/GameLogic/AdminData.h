#pragma once

#include <map>

#include "QK/AMF/Amf.h"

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
std::map<int, Article> readArticles(const Amf& section) {
    std::map<int, Article> articles;
    forEachInAdminList(section, [&](const Amf& record) {
        Article article(record);
        const int id = article.id;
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

// The article at a position in the order of ids, for those who want any one of them.
template <class Article>
const Article& articleForOrder(const std::map<int, Article>& articles, int position, const Article& empty) {
    auto at = articles.begin();
    for (; position > 0 && at != articles.end(); --position) ++at;
    return at == articles.end() ? empty : at->second;
}
