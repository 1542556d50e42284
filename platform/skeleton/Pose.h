#pragma once

#include <string>
#include <vector>

#include "skeleton/Rig.h"

namespace skeleton {

struct Bone {
    std::string name;
    float worldX = 0, worldY = 0;      // in the figure's own space, as of the last computeBones
    Placing local;                     // on the parent, now
    float a = 1, b = 0, c = 0, d = 1;  // a point (x, y) on the bone lies at (a x + c y + worldX, b x + d y + worldY)
};

// How a figure stands at one moment. It begins in the setup pose and keeps whatever no later call changes.
class Pose {
public:
    explicit Pose(const RigData& rig);  // must outlive the pose

    void setToSetupPose();
    bool setSkin(const std::string& name);  // false, without a change, when there is none
    void apply(const Animation& animation, float time);
    void computeBones();

    const std::vector<Bone>& getBones() const { return bones; }  // never move
    const Attachment* getAttachment(size_t slot) const;          // null: nothing is shown
    const Color& getColor(size_t slot) const { return slots[slot].color; }

private:
    struct Slot {
        int attachment;
        Color color;
    };
    const RigData& rig;
    const Skin* skin;
    std::vector<Bone> bones;
    std::vector<Slot> slots;
};

}  // namespace skeleton
