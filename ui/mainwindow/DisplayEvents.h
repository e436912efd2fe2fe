#pragma once

// The toolkit looks for events only when the display sends something. One that came along with an answer has been read by then,
// and would wait for the next: a click on Stop, or a closed menu that stays on the screen. Message thread, often.
void handleWaitingDisplayEvents();

// A held key repeats. By default the display tells of a release before each press, and a jog would end and start anew.
void reportOnlyRealKeyReleases();
