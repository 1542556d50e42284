/*
 * Both functions overwrite one recorded value, so isOnline() reports a switch of connection once
 * and then counts it as unchanged. An offline answer records 0, which makes the first connection
 * after it count as changed.
 */
#include "QK/UniqData/Reachability.h"

#include "QK/KORV/android/KORVDeviceInfo.h"

int Reachability::recorded = 0;

void Reachability::init() { recorded = korv::KORVDeviceInfo::getReachability(); }

int Reachability::isOnline() {
    const int before = recorded;
    recorded = korv::KORVDeviceInfo::getReachability();
    if (recorded == 0) return offline;
    return recorded == before ? unchanged : changed;
}
