#pragma once

class VClassPerThreadData;

// The thread's record, made when missing, with the filters that every thread has; null when there
// can be none.
VClassPerThreadData* GetFilteringThread();

// Has the hook list run for every message that the thread takes off its queue.
void InstallMessageHook(VClassPerThreadData& thread);

// A press of a mouse button that something else has been made of doesn't begin a drag any more.
void ForgetPress();
