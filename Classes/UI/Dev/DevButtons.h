#pragma once

class QKButton;

// The developer's text buttons stand close together, each as wide as its place and not as its text.
namespace DevButtons {

void fitText(QKButton* button);  // shrinks a text that is too wide; call it again after a new text or width

}  // namespace DevButtons
