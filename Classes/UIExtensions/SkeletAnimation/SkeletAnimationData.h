#pragma once

#include <memory>
#include <string>
#include <vector>

#include "UIExtensions/SkeletAnimation/FlashAnimation.h"
#include "engine/Files.h"

class RawDataReeder;

// One "lib.bin": the graphics and animations of a folder, shared by all its players. Nothing is copied out of the
// file's bytes. Of a broken file it holds what could be read.
class SkeletAnimationData {
public:
    using Animations = std::vector<std::unique_ptr<FlashAnimation>>;

    SkeletAnimationData() = default;
    SkeletAnimationData(const SkeletAnimationData&);  // not supported: reported, and empty
    SkeletAnimationData& operator=(const SkeletAnimationData&) = delete;
    virtual ~SkeletAnimationData();

    // One of them, once.
    void create(const std::string& path);  // failures are logged and leave it empty
    void parse(engine::Data file);

    virtual int getGraphicsCount() const { return static_cast<int>(graphics.size()); }
    virtual const std::vector<FlashGraphic>& getGraphics() const { return graphics; }  // by id
    const char* getSpriteNameForId(int id) const;                                      // "" when there is none

    virtual int getAnimationsCount() const { return static_cast<int>(animations.size()); }
    virtual const Animations& getAnimations() const { return animations; }
    const FlashAnimation* getAnimationByName(const std::string& name) const;  // the first one, or null
    void addAnimation(std::unique_ptr<FlashAnimation> animation) { animations.push_back(std::move(animation)); }

private:
    void initGraphics(RawDataReeder& reader);
    void initAnimations(RawDataReeder& reader);

    engine::Data data;
    std::vector<FlashGraphic> graphics;
    Animations animations;  // in the file's order
};
