#include "engine/Scheduler.h"

namespace engine {

Scheduler::Scheduler() = default;
Scheduler::~Scheduler() = default;
void Scheduler::scheduleUpdate(Call, const void*, int, bool) {}
void Scheduler::unscheduleUpdate(const void*) {}
void Scheduler::schedule(Call, const void*, const std::string&, float, unsigned, float, bool) {}
void Scheduler::unschedule(const std::string&, const void*) {}
void Scheduler::unscheduleAllForTarget(const void*) {}
void Scheduler::pauseTarget(const void*) {}
void Scheduler::resumeTarget(const void*) {}
void Scheduler::update(float) {}

}  // namespace engine
