/*
 * Shows one activator of the battle model and lets the model's notifications drive it. init()
 * copies the article, builds the figure and subscribes; after that a move places the figure anew,
 * an activation plays the last animation, the sound and for a bomb the blast, and destruction has
 * the window remove the view. The activator handlers may hear of other activators, so they compare
 * the id first. The activator is looked up by id at each use, and no pointer to it is kept.
 */
#include "Battle/View/BattleActivatorView.h"

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "Battle/View/BombPlan.h"
#include "Battle/View/SkeletonPlay.h"
#include "QK/Debug/QKLog.h"
#include "Sound/SoundManager.h"
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"

using namespace engine;
using namespace BattleViewMath;

namespace {

const std::string folder = "effects/";  // of the files that an article names

}  // namespace

BattleActivatorView* BattleActivatorView::create(ClientBattle* battle, int activatorId,
                                                 RenderGrouppableController* controller) {
    auto* view = new (std::nothrow) BattleActivatorView;
    if (view && view->init(battle, activatorId, controller)) return view;
    delete view;
    return nullptr;
}

bool BattleActivatorView::init(ClientBattle* battle, int id, RenderGrouppableController* controller) {
    bind(battle, controller);
    activatorId = id;
    const BattleActivator* activator = getActivator();
    QK_ASSERT(activator, "no activator for id " << activatorId);
    if (!activator) return false;
    article = activator->article;
    QK_ASSERT(article.id != 0, "wrong activator article");
    // Both refusals come before the addObserver() calls below, so create() can delete the view
    // without undoing them.
    if (article.id == 0) return false;

    addFigure(*activator->body, folder + article.skeleton, folder + article.atlas, article.skin, article.animIdle,
              Cell);
    activator->context.notifier.addObserver<BattleModelProtocol>(this);
    activator->context.notifier.addObserver<BattleActivatorProtocol>(this);
    updatePosition();
    return true;
}

BattleActivator* BattleActivatorView::getActivator() const {
    const BattleModel* model = getModel();
    return model ? model->activatorsManager->getActivator(activatorId) : nullptr;
}

void BattleActivatorView::activatorDestroy(int id) {
    if (id != activatorId) return;
    if (BattleWindow* window = getWindow()) window->removeActivator(this);
}

void BattleActivatorView::battleDestructing() {
    // The window is taken from the result of unbind(). The removal stands last, since no member
    // may be touched after it.
    if (BattleWindow* window = unbind()) window->removeActivator(this);
}

void BattleActivatorView::activatorMoved(int id) {
    if (id == activatorId) updatePosition();
}

void BattleActivatorView::activatorHided(int id, bool hidden) {
    if (id == activatorId) setVisible(!hidden);
}

void BattleActivatorView::updatePosition() {
    const BattleActivator* activator = getActivator();
    QK_ASSERT(activator, "no activator for id " << activatorId);
    if (!activator) return;
    placeOver(*activator->body);
    if (!arenaScissor) return;

    const Vec2 center = getAnchorPointInPoints();
    const Size arena = arenaScissor->getContentSize();
    // Cancels the view's own place, so that the box stays at half the arena's size in the parent's
    // space wherever an unscaled view moves. With the view at (100, 50), center (20, 20) and an
    // arena of 600 x 400 the box gets (220, 170), which is (300, 200) for the parent.
    arenaScissor->setPosition(center - getPosition() + Vec2(arena.width, arena.height) / 2);
    skeletonNode->setPosition(arenaScissor->convertToNodeSpace(convertToWorldSpace(center)));
}

void BattleActivatorView::makeArenaScissor() {
    const BattleModel* model = getModel();
    if (arenaScissor || !model) return;
    const Vec2 size = toVec2(model->arenaSize() * Fix16(cellSize()));
    arenaScissor = ScissorBox::create();
    arenaScissor->setContentSize({size.x, size.y});
    addChild(arenaScissor);
    // updatePosition() skips the box while there is none, so a new one has to be placed here
    // instead of waiting for the next move.
    updatePosition();
}

void BattleActivatorView::activatorActivated(int id) {
    if (id != activatorId) return;
    setVisible(true);  // the model has just taken it off the field
    hideAfter(playLastAnimation(article.animDisappear));
    SoundManager::instance()->playEffect(article.sound, false, false);
    if (article.kind == ActivatorKind::BOMB) playBlast();
}

void BattleActivatorView::playBlast() {
    const BattleActivator* bomb = getActivator();
    // The plan needs the bomb's cell and the arena's size, so the blast is left out if the model
    // has already dropped the bomb.
    if (!bomb) return;
    const BombPlan plan(article.params, bomb->body->getAnchorCell(), bomb->arenaCellsSize());

    // The bomb's own figure moves into the layer of blasts. Its z and those of the rays and
    // explosions count from the same base, so the plan alone decides which covers which.
    skeletonNode->setLocalZOrder(Blast + plan.bombZ);
    for (const BombPlan::Ray& ray : plan.rays) {
        playAnimInSeparateSkelet(ray.animation, ray.z, getAnchorPointInPoints(), false);
    }
    for (const BombPlan::Explosion& explosion : plan.explosions) {
        // Worked out now, not when the delay is over: the explosion appears where the figure
        // stands at this moment, plus its offset.
        const Vec2 position = skeletonNode->getPosition() + toPoints({explosion.offset.x, explosion.offset.y});
        QKSingleton<QKCallManager>::instance()->perform(
            QKFuncCreate(this, &BattleActivatorView::playAnimInSeparateSkelet, "explosion_2", explosion.z, position,
                         explosion.mirrored),
            explosion.delay);
    }
}

void BattleActivatorView::playAnimInSeparateSkelet(const std::string& animation, int z, Vec2 position, bool flip) {
    skeleton::SkeletonNode* figure = SkeletonPlay::createFigure(folder + article.skeleton, folder + article.atlas);
    // A figure that can't play the animation is never added to the view, so nothing is shown for
    // it.
    if (!figure->setAnimation(0, animation, false)) return;
    figure->setPosition(position);
    // A negative scale mirrors left and right. It replaces the whole x scale, so deviceScale() has
    // to be part of it; a plain -1 would lose the size.
    if (flip) figure->setScaleX(-deviceScale());
    figure->setSkin(article.skin);
    addChild(figure, Blast + z);
}
