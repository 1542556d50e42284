/*
 * Turns the next wave of an encounter into lines for the field. Each pack gives one filler by
 * weight; their copies are packed from the wide mobs to the narrow, topped up with limited
 * activators, shuffled and spread with blanks to the full width. Tall mobs get empty lines before
 * them, except in the first wave. Once the waves have run out, each call gives an empty line.
 */
#include "Battle/Model/Directors/BattleEncounterWaveFactory.h"

#include <algorithm>

#include "Common/Numbers.h"
#include "GameLogic/Battle/MobsDataHolder.h"

namespace {

const MobArticle& mobOf(const Encounter::Filler& filler) { return MobsDataHolder::instance()->getMob(filler.itemId); }

// The kind is tested first, since itemId names a mob only for that kind.
bool isWide(const Encounter::Filler* filler) { return filler->kind == FillerKind::MOB && mobOf(*filler).width > 1; }

}  // namespace

BattleEncounterWaveFactory::BattleEncounterWaveFactory(BattleContext& context, const Encounter& encounter)
    : BattleWaveFactory(context), encounter(encounter) {
    for (const Encounter::Wave& wave : encounter.waves) notEmptyWavesNum += !wave.packs.empty();
}

std::list<BattleLine> BattleEncounterWaveFactory::generateWaveImpl() {
    if (nextWaveNum >= getTotalWavesNum()) return {emptyLine()};
    const Encounter::Wave& wave = encounter.waves[nextWaveNum++];
    const bool isFirst = nextWaveNum == 1;
    const int width = lineWidth();

    std::vector<const Encounter::Filler*> chosen;
    for (const Encounter::Pack& pack : wave.packs) {
        if (const Encounter::Filler* filler = choose(pack)) chosen.push_back(filler);
    }
    std::stable_partition(chosen.begin(), chosen.end(), isWide);  // the big ones need the most room

    // Packed together, without the columns that wide mobs cover to their right
    BattleLine line;
    int taken = 0;  // cells
    int tallest = 1;
    bool isCut = false;  // something didn't fit, and everything after it is dropped
    for (const Encounter::Filler* filler : chosen) {
        BattleCellArticleFiller cell;
        switch (filler->kind) {
            case FillerKind::MOB:
                cell = {mobOf(*filler).id, 0, mobOf(*filler).width};
                // A filler without copies must not ask for free rows.
                if (filler->cnt > 0) tallest = std::max(tallest, mobOf(*filler).height);
                break;
            case FillerKind::ACTIVATOR:
                cell = {0, filler->itemId, 1};
                break;
            case FillerKind::NONE:
                continue;
        }
        for (int i = 0; i < filler->cnt; ++i) {
            // On a width of 7 with three mobs 3 wide, the third would need 9, so the line is cut
            // at 6 and the free cell stays blank.
            isCut = taken + cell.width > width;
            if (isCut) break;
            line.push_back(cell);
            taken += cell.width;
        }
        if (isCut || taken == width) break;
    }

    if (!isFirst) {
        context.random.shuffle(limitedActivators);
        // Each limited activator comes at most once a wave, and never in the first.
        for (BattleLimitedActivator& limited : limitedActivators) {
            if (isCut || taken >= width) break;
            if (limited.usedCount >= limited.maxCount) continue;
            ++limited.usedCount;
            line.push_back({0, limited.activatorArticleId, 1});
            ++taken;
        }
    }

    // A wide mob is still a single item here; its covered columns are added only after the
    // shuffle, so they stay at its side.
    context.random.shuffle(line);
    for (size_t i = 0; i < line.size(); ++i) {
        if (line[i].width > 1) line.insert(line.begin() + i + 1, line[i].width - 1, BattleCellArticleFiller());
    }
    for (; taken < width; ++taken) {
        // A blank may land among the columns of a wide mob without harm: enough empty ones still
        // follow it.
        const int place = context.random.draw(0, static_cast<int>(line.size()));
        line.insert(line.begin() + place, BattleCellArticleFiller());
    }

    // A tall mob covers the rows below the top one: they must be free when it comes.
    std::list<BattleLine> lines(isFirst ? 0 : tallest - 1, emptyLine());
    lines.push_back(std::move(line));
    return lines;
}

const Encounter::Filler* BattleEncounterWaveFactory::choose(const Encounter::Pack& pack) const {
    if (pack.fillers.empty()) return nullptr;
    int sum = 0;
    for (const Encounter::Filler& filler : pack.fillers) sum = wrappingSum(sum, filler.weight);
    if (sum <= 0) return &pack.fillers.front();

    // Weights 2 and 3 give a draw from 0 to 4: 0 and 1 pick the first, 2 to 4 the second.
    int left = context.random.draw(0, sum - 1);
    for (const Encounter::Filler& filler : pack.fillers) {
        left = wrappingDifference(left, filler.weight);
        if (left < 0) return &filler;
    }
    QK_ASSERT(false, "fail to choice filler");
    return nullptr;
}
