/*
 * Passes four numbers to the Java method addMetric, in the order given, and keeps none.
 */
#include "QK/KORV/android/KORVMetric.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/KORV/android/ServiceCall.h"

void korv::KORVMetric::addMetric(int first, int second, int third, int fourth) {
    EasyJNI::callStaticVoidMethod(serviceClass, "addMetric", first, second, third, fourth);
}
