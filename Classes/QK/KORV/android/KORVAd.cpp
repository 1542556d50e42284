/*
 * Asks the SDK's Java class about its advertising; loading and finishing are reported separately,
 * through the callbacks, not by these calls.
 */
#include "QK/KORV/android/KORVAd.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

void KORVAd::show() { EasyJNI::callStaticVoidMethod(serviceClass, "showKorvAd"); }

bool KORVAd::canShowOnlyVideoAd() { return EasyJNI::callStaticBooleanMethod(serviceClass, "canShowOnlyVideoAd"); }

void KORVAd::showOnlyVideoAd() { canShowOnlyVideoAd(); }

}  // namespace korv
