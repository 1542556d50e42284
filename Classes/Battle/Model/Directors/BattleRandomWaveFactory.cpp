/*
 * Makes up waves without an encounter, by drawing from the catalogues of mobs and activators. A
 * drawn looser fills a line as a crowd with something to pick up, and a shooter comes alone after
 * the empty rows its height needs. Soldiers are drawn anew, and what is still neither of the two
 * gives an empty line.
 */
#include "Battle/Model/Directors/BattleRandomWaveFactory.h"

#include <algorithm>
#include <cmath>

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/MobsDataHolder.h"

const MobArticle& BattleRandomWaveFactory::drawMob() const {
    const MobsDataHolder& catalogue = *MobsDataHolder::instance();
    // An empty catalogue still gives the valid range 0 to 0.
    return catalogue.getArticleForOrder(context.random.draw(0, std::max(0, catalogue.getMobsCount() - 1)));
}

std::list<BattleLine> BattleRandomWaveFactory::generateWaveImpl() {
    ++generatedWavesNum;
    const int width = lineWidth();
    if (width == 0) return {emptyLine()};

    // Soldiers never come alone. A catalogue of nothing else must not keep us here for ever.
    const MobArticle* mob = &drawMob();
    for (int i = 0; i < 99 && mob->kind == MobKind::SOLDIER; ++i) {
        ++generatedWavesNum;
        mob = &drawMob();
    }
    if (mob->kind == MobKind::LOOSER) return {rabble(*mob)};
    if (mob->kind != MobKind::SHOOTER) return {emptyLine()};

    std::list<BattleLine> lines(mob->height, emptyLine());
    // The range ends where the mob still fits: 3 wide on a width of 8, it stands at 0 to 5.
    lines.back()[context.random.draw(0, width - mob->width)].mobArticleId = mob->id;
    return lines;
}

// A crowd of one kind, perhaps with a soldier, and something to pick up
BattleLine BattleRandomWaveFactory::rabble(const MobArticle& mob) {
    const int width = lineWidth();
    // A width of 7 gives 4 to 7 of them.
    const int count = context.random.draw(static_cast<int>(std::ceil(width * 0.5)), width);
    BattleLine line(count, {mob.id, 0, 0});
    const MobArticle& other = drawMob();
    if (other.kind == MobKind::SOLDIER) line[context.random.draw(0, count - 1)].mobArticleId = other.id;
    line.resize(width);
    context.random.shuffle(line);

    const ActivatorDataHolder& activators = *ActivatorDataHolder::instance();
    const int last = std::max(0, activators.getActivatorsCount() - 1);
    const int activatorId = activators.getArticleForOrder(context.random.draw(0, last)).id;
    // What is to be picked up replaces whatever stands there, and the limited one may replace the
    // first.
    line[drawCell()] = {0, activatorId, 0};
    const BattleCellArticleFiller limited = generateLimitedActivator();
    if (limited.activatorArticleId != 0) line[drawCell()] = limited;
    return line;
}

size_t BattleRandomWaveFactory::drawCell() const {
    const int width = lineWidth();
    const int cell = static_cast<int>(context.random.QKRandom::random(0, static_cast<float>(width)));
    return std::min(cell, width - 1);  // the width itself can come out
}

BattleCellArticleFiller BattleRandomWaveFactory::generateLimitedActivator() {
    for (BattleLimitedActivator& limited : limitedActivators) {
        // Of 0 to 100 only 71 to 100 pass, 30 values in 101; used-up ones cost no draw.
        if (limited.usedCount >= limited.maxCount || context.random.draw(0, 100) <= 70) continue;
        ++limited.usedCount;
        return {0, limited.activatorArticleId, 0};
    }
    return {};
}
