/*
 * Decodes a single frame record on demand from the file's bytes and keeps nothing, so each call
 * parses anew.
 */
#include "UIExtensions/SkeletAnimation/FlashAnimation.h"

#include "UIExtensions/SkeletAnimation/RawDataReeder.h"

FlashFrame FlashLayer::frameAt(int index) const {
    RawDataReeder record(frames + index * FlashFrame::recordSize, FlashFrame::recordSize);
    FlashFrame frame;
    frame.graphicId = record.readInt16();
    frame.position.x = record.readFloat();
    frame.position.y = record.readFloat();
    // Stored in hundredths: 150 means 1.5. The fields add up to 2 + 2 * 4 + 4 * 2 + 2 = 20 bytes.
    for (float* value : {&frame.scale.x, &frame.scale.y, &frame.skew.x, &frame.skew.y}) {
        *value = static_cast<float>(record.readInt16()) / 100;
    }
    const int look = record.readInt16();  // the opacity, and a byte that shows the frame also without any
    frame.opacity = static_cast<uint8_t>(look);
    frame.visible = look != 0;
    return frame;
}
