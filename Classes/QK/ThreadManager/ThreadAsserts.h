#pragma once

#include "QK/Debug/QKLog.h"
#include "QK/ThreadManager/ThreadManager.h"

// Reports, by its name, a function that runs on another thread than it is meant for. The function goes on.
#define QK_ASSERT_THREAD(isRight) QK_ASSERT(isRight, "executing '" << __func__ << "' at wrong thread")
#define QK_ASSERT_MAIN_THREAD() QK_ASSERT_THREAD(ThreadManager::instance()->checkIsMainThread())
#define QK_ASSERT_BACKGROUND_THREAD() QK_ASSERT_THREAD(ThreadManager::instance()->checkIsBackgroundThread())
