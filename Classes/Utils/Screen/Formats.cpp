/*
 * Names the folders, suffixes and extensions of the resources that suit this device, and sets the
 * frame rate. Graphics depend on whether the GPU supports PVRTC, with ETC1 as the other choice,
 * while sound is fixed to OGG.
 */
#include "QK/Debug/QKLog.h"
#include "Utils/Screen/ScreenUtils.h"
#include "engine/Director.h"
#include "engine/Render.h"

namespace {

bool hasPvrtc() { return engine::GLState::hasExtension("GL_IMG_texture_compression_pvrtc"); }

std::string chooseGraphics() {
    const std::string folder = hasPvrtc() ? "data-pvrtc" : "data-etc1";
    QK_LOG("UNKNOWN", "Selected " << folder << " graphics");
    return folder;
}

}  // namespace

const std::string& GameUtils::getCompressedBinaryDirName() {
    // Chosen at the first call and kept for the whole run, so the GL context must exist by then.
    static const std::string folder = chooseGraphics();
    return folder;
}

const std::string& GameUtils::getPlatformConfigSuffix() {
    // Uses the same check as the folder, so the two agree.
    static const std::string suffix = hasPvrtc() ? "pvrtc" : "etc1";
    return suffix;
}

const std::string& GameUtils::getCompressedSFXDirName() {
    static const std::string folder = "OGG";
    return folder;
}

const std::string& GameUtils::getCompressedSFXFileExt() {
    static const std::string extension = ".ogg";
    return extension;
}

const std::string& GameUtils::getCompressedMusicFileExt() {
    static const std::string extension = ".ogg";
    return extension;
}

const std::vector<std::string>& GameUtils::getAllPossibleCompressedFormats() {
    static const std::vector<std::string> folders = {"data-gles1", "data-pvrtc"};
    return folders;
}

void GameUtils::enableMaxFps(bool on) {
    // The interval is in seconds per frame: 60 frames a second when on, otherwise 30.
    engine::Director::getInstance()->setAnimationInterval(on ? 1.0 / 60 : 1.0 / 30);
}
