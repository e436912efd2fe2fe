#pragma once

// Whether the display offers what the 3D view needs; the toolkit takes it for granted. Some remote desktops have none of it.
bool canDisplayDraw();
