#include "engine/Actions.h"

namespace engine {

Delay* Delay::create(float) { return nullptr; }
MoveTo* MoveTo::create(float, const Vec2&) { return nullptr; }
void MoveTo::startWithTarget(Node*) {}
void MoveTo::update(float) {}
MoveBy* MoveBy::create(float, const Vec2&) { return nullptr; }
void MoveBy::startWithTarget(Node*) {}
void MoveBy::update(float) {}
ScaleTo* ScaleTo::create(float, float, float) { return nullptr; }
void ScaleTo::startWithTarget(Node*) {}
void ScaleTo::update(float) {}
FadeTo* FadeTo::create(float, uint8_t) { return nullptr; }
void FadeTo::startWithTarget(Node*) {}
void FadeTo::update(float) {}
FadeIn* FadeIn::create(float) { return nullptr; }
FadeTo* FadeIn::reverse() const { return nullptr; }
FadeOut* FadeOut::create(float) { return nullptr; }
FadeTo* FadeOut::reverse() const { return nullptr; }
Blink* Blink::create(float, int) { return nullptr; }
void Blink::startWithTarget(Node*) {}
void Blink::update(float) {}
void Blink::stop() {}
Tween* Tween::create(float, const std::string&, float, float) { return nullptr; }
void Tween::startWithTarget(Node*) {}
void Tween::update(float) {}
void Tween::stop() {}
EaseIn* EaseIn::create(IntervalAction*, float) { return nullptr; }
void EaseIn::startWithTarget(Node*) {}
void EaseIn::update(float) {}
void EaseIn::stop() {}
EaseIn* EaseIn::clone() const { return nullptr; }
Sequence* Sequence::create(const std::vector<Action*>&) { return nullptr; }
void Sequence::startWithTarget(Node*) {}
void Sequence::step(float) {}
void Sequence::update(float) {}
void Sequence::stop() {}
Sequence* Sequence::clone() const { return nullptr; }
Sequence* Sequence::reverse() const { return nullptr; }
float Sequence::unusedTime(float) const { return unused; }
RepeatForever* RepeatForever::create(IntervalAction*) { return nullptr; }
void RepeatForever::startWithTarget(Node*) {}
void RepeatForever::step(float) {}
void RepeatForever::stop() {}
RepeatForever* RepeatForever::clone() const { return nullptr; }
RepeatForever* RepeatForever::reverse() const { return nullptr; }
CallFunction* CallFunction::create(std::function<void()>) { return nullptr; }
void CallFunction::update(float) {}
CallFunctionWithNode* CallFunctionWithNode::create(std::function<void(Node*)>) { return nullptr; }
void CallFunctionWithNode::update(float) {}
Show* Show::create() { return nullptr; }
void Show::update(float) {}
Action* Show::reverse() const { return nullptr; }
Hide* Hide::create() { return nullptr; }
void Hide::update(float) {}
Action* Hide::reverse() const { return nullptr; }
ToggleVisibility* ToggleVisibility::create() { return nullptr; }
void ToggleVisibility::update(float) {}
RemoveSelf* RemoveSelf::create(bool) { return nullptr; }
void RemoveSelf::update(float) {}

}  // namespace engine
