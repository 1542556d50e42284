#include "engine/Render.h"

#include <GLES2/gl2.h>

#include "EngineTest.h"
#include "Screen.h"

using namespace engine;

TEST(Screen, ShowsWhatIsDrawn) {
    openScreen();
    ASSERT_TRUE(GLState::available());
    glClearColor(1, 0.5f, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    EXPECT_EQ(colorAt(0, 0), Color4(255, 128, 0, 255));
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 96, 1);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
    EXPECT_EQ(colorAt(95, 0), Color4(0, 0, 0, 0));
    EXPECT_EQ(colorAt(0, 1), Color4(255, 128, 0, 255));
}
