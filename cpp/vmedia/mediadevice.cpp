#include "mmsystem.h"
#include "vmedia.h"

static unsigned long With(unsigned long flags, bool wait) {
    return wait ? flags | MCI_WAIT : flags;
}

VMediaDevice::~VMediaDevice() {
    if (fID)
        Close();
}

bool VMediaDevice::SendCommand(unsigned int message, unsigned long flags, void* record) const {
    return !::mciSendCommand(fID, message, flags, reinterpret_cast<DWORD_PTR>(record));
}

bool VMediaDevice::Open(const char* deviceType, unsigned int flags, const char* elementName,
                        const char* alias, bool wait) {
    MCI_OPEN_PARMS record = {0, fID, deviceType, elementName, alias};
    const bool isOpen = SendCommand(MCI_OPEN, With(flags, wait), &record);
    fID = record.wDeviceID;
    return isOpen;
}

bool VMediaDevice::Close(bool wait) {
    MCI_GENERIC_PARMS record = {};
    const bool isClosed = SendCommand(MCI_CLOSE, With(0, wait), &record);
    if (isClosed)
        fID = 0;
    return isClosed;
}

bool VMediaDevice::Play(unsigned int flags, unsigned int from, unsigned int to, bool wait) {
    MCI_PLAY_PARMS record = {0, from, to};
    return SendCommand(MCI_PLAY, With(flags, wait), &record);
}

bool VMediaDevice::Stop(bool wait) {
    MCI_GENERIC_PARMS record = {};
    return SendCommand(MCI_STOP, With(0, wait), &record);
}

bool VMediaDevice::Pause(bool wait) {
    MCI_GENERIC_PARMS record = {};
    return SendCommand(MCI_PAUSE, With(0, wait), &record);
}

bool VMediaDevice::Seek(unsigned int flags, unsigned int to, bool wait) {
    MCI_SEEK_PARMS record = {0, to};
    return SendCommand(MCI_SEEK, With(flags, wait), &record);
}

// --- What it tells ---

enum StatusItem : DWORD { kLength = 1, kPosition, kTracks, kMode, kTimeFormat = 6, kReady, kTrack };

static long AskForStatus(const VMediaDevice& device, StatusItem item, unsigned long flags = 0,
                         unsigned int track = 0) {
    MCI_STATUS_PARMS record = {0, 0, item, track};
    return device.SendCommand(MCI_STATUS, MCI_STATUS_ITEM | flags, &record)
               ? static_cast<long>(record.dwReturn)
               : 0;
}

long VMediaDevice::GetLength() const {
    return AskForStatus(*this, kLength);
}

long VMediaDevice::GetLength(unsigned int track) const {
    return AskForStatus(*this, kLength, MCI_TRACK, track);
}

long VMediaDevice::GetPosition() const {
    return AskForStatus(*this, kPosition);
}

long VMediaDevice::GetPosition(unsigned int track) const {
    return AskForStatus(*this, kPosition, MCI_TRACK, track);
}

long VMediaDevice::GetTrackCount() const {
    return AskForStatus(*this, kTracks);
}

long VMediaDevice::GetCurrentTrack() const {
    return AskForStatus(*this, kTrack);
}

VMediaDeviceMode VMediaDevice::GetMode() const {
    return static_cast<VMediaDeviceMode>(AskForStatus(*this, kMode));
}

bool VMediaDevice::GetReady() const {
    return AskForStatus(*this, kReady);
}

VMediaDeviceTimeFormat VMediaDevice::GetTimeFormat() const {
    return static_cast<VMediaDeviceTimeFormat>(AskForStatus(*this, kTimeFormat));
}

bool VMediaDevice::SetTimeFormat(VMediaDeviceTimeFormat format) {
    MCI_SET_PARMS record = {0, static_cast<DWORD>(format), 0};
    return SendCommand(MCI_SET, MCI_SET_TIME_FORMAT, &record);
}

bool VMediaDevice::GetDoorOpened() const {
    return GetMode() == VMediaDeviceMode::Open;
}

bool VMediaDevice::SetDoorOpened(bool open) {
    MCI_SET_PARMS record = {};
    return SendCommand(MCI_SET, open ? MCI_SET_DOOR_OPEN : MCI_SET_DOOR_CLOSED, &record);
}
