// Sounds and media devices. There are none here: the functions say so.
#pragma once

#include "windef.h"

#pragma GCC visibility push(default)
extern "C" {

UINT waveOutGetNumDevs();
UINT midiOutGetNumDevs();

BOOL PlaySound(const char* name, HMODULE module, DWORD flags);
constexpr DWORD SND_SYNC = 0x00000;
constexpr DWORD SND_ASYNC = 0x00001;
constexpr DWORD SND_NODEFAULT = 0x00002;
constexpr DWORD SND_MEMORY = 0x00004;
constexpr DWORD SND_LOOP = 0x00008;
constexpr DWORD SND_NOSTOP = 0x00010;
constexpr DWORD SND_NOWAIT = 0x02000;
constexpr DWORD SND_ALIAS = 0x10000;
constexpr DWORD SND_FILENAME = 0x20000;
constexpr DWORD SND_RESOURCE = 0x40004;

// Sends a command to a device, or opens one; 0 for success.
DWORD mciSendCommand(UINT device, UINT message, DWORD_PTR flags, DWORD_PTR parameters);
constexpr UINT MCI_OPEN = 0x0803;
constexpr UINT MCI_CLOSE = 0x0804;
constexpr UINT MCI_PLAY = 0x0806;
constexpr UINT MCI_SEEK = 0x0807;
constexpr UINT MCI_STOP = 0x0808;
constexpr UINT MCI_PAUSE = 0x0809;
constexpr UINT MCI_SET = 0x080D;
constexpr UINT MCI_STEP = 0x080E;
constexpr UINT MCI_RECORD = 0x080F;
constexpr UINT MCI_SAVE = 0x0813;
constexpr UINT MCI_STATUS = 0x0814;
constexpr UINT MCI_RESUME = 0x0855;

constexpr DWORD_PTR MCI_NOTIFY = 0x0001;
constexpr DWORD_PTR MCI_WAIT = 0x0002;
constexpr DWORD_PTR MCI_FROM = 0x0004;
constexpr DWORD_PTR MCI_TO = 0x0008;
constexpr DWORD_PTR MCI_TRACK = 0x0010;
constexpr DWORD_PTR MCI_STATUS_ITEM = 0x0100;
constexpr DWORD_PTR MCI_SET_DOOR_OPEN = 0x0100;
constexpr DWORD_PTR MCI_SET_DOOR_CLOSED = 0x0200;
constexpr DWORD_PTR MCI_SET_TIME_FORMAT = 0x0400;

constexpr DWORD MCIERR_INVALID_DEVICE_NAME = 263;

struct MCI_GENERIC_PARMS {
    DWORD_PTR dwCallback;
};

struct MCI_OPEN_PARMS {
    DWORD_PTR dwCallback;
    UINT wDeviceID;
    const char* lpstrDeviceType;
    const char* lpstrElementName;
    const char* lpstrAlias;
};

struct MCI_PLAY_PARMS {
    DWORD_PTR dwCallback;
    DWORD dwFrom;
    DWORD dwTo;
};

struct MCI_SEEK_PARMS {
    DWORD_PTR dwCallback;
    DWORD dwTo;
};

struct MCI_SET_PARMS {
    DWORD_PTR dwCallback;
    DWORD dwTimeFormat;
    DWORD dwAudio;
};

struct MCI_STATUS_PARMS {
    DWORD_PTR dwCallback;
    DWORD_PTR dwReturn;
    DWORD dwItem;
    DWORD dwTrack;
};
}
#pragma GCC visibility pop
