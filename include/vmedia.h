// Playing and recording sound and video, by the media drivers of the system. Where it has none, as
// on Linux, players can't be created and devices can't be opened: both answer false.
#pragma once

#include "vcontrol.h"
#include "vfilepath.h"

#pragma GCC visibility push(default)

// --- Players ---

// MediaNotifyMediaEvent brings the name of the new media; MediaNotifyModeEvent, MediaNotifyPosEvent
// and MediaNotifyErrorEvent the new mode, the position and the error as the value.
// MediaNotifySizeEvent has neither.
struct VMediaNotifyEventData : VEventData {
    const char* media = nullptr;
    long value = 0;
};

// A panel with buttons for a file of sound or video, and its pictures.
//
// Operations answer whether the player has done what they ask for; getters answer 0 or false when
// it can't tell.
class VMediaPlayer : public VControl {
    VCLASS(VMediaPlayer, VControl)
public:
    static constexpr long kToEnd = -2;

    ~VMediaPlayer() override;

    // Opens a file, without a path one that the person chooses. What can't be played is closed
    // again. New begins one to record.
    bool Open();
    bool Open(const VFilePath& path, bool newFile = false);
    bool New(const VFilePath& path);
    bool Close();
    bool Save();
    bool Save(const VFilePath& path);

    bool GetCanEject() const;
    bool GetCanRecord() const;
    bool GetCanSave() const;
    bool GetCanPlay() const;

    bool Play(long from = 0, long to = kToEnd);
    bool Stop();
    bool Pause();
    bool Resume();
    bool Record();
    bool Eject();
    bool Step(long frames);

    long GetPosition() const;
    bool SetPosition(long position);
    bool GetRepeat() const;
    bool SetRepeat(bool repeat);
    long GetSpeed() const;  // these three in thousandths, in hundredths the last
    bool SetSpeed(long speed);
    long GetVolume() const;
    bool SetVolume(long volume);
    long GetZoom() const;
    bool SetZoom(long zoom);

    VStyle GetDefaultStyle() const override;
    VStyle GetDefaultExtendedStyle() const override;
    const char* InitializeClass() override;
    bool Destroy() override;
    bool ProcessMessage(const VMessage& message, long& result) override;
    bool CloneWindow(VStyle style, VStyle extendedStyle, void* data = nullptr) override;
    bool MakeWindow(VWindow* parent, unsigned int id, const char* className, const char* text,
                    const VRect& rectangle, VStyle style, VStyle extendedStyle,
                    void* data) override;

private:
    bool Tell(unsigned int message, unsigned long wParam = 0, long lParam = 0) const;
    bool CloseUnlessPlayable(bool isOpen);
};

// --- Devices ---

// These are the numbers of the system's drivers.
enum class VMediaDeviceMode : int {
    NotReady = 524,
    Stopped,
    Playing,
    Recording,
    Seeking,
    Paused,
    Open,  // its door
};

enum class VMediaDeviceTimeFormat : int {
    Milliseconds,
    HoursMinutesSeconds,
    MinutesSecondsFrames,
    Frames,
    SMPTE24,
    SMPTE25,
    SMPTE30,
    SMPTE30Drop,
    Bytes,
    Samples,
    TracksMinutesSecondsFrames,
};

enum VMediaDeviceOpenFlags : unsigned int {
    kOpenShareable = 0x100,
    kOpenElement = 0x200,
    kOpenAlias = 0x400,
    kOpenElementID = 0x800,
    kOpenTypeID = 0x1000,
    kOpenType = 0x2000,
};

enum VMediaDeviceSeekFlags : unsigned int {
    kSeekToPosition = 0x8,
    kSeekToStart = 0x100,
    kSeekToEnd = 0x200,
};

// A device without a window, such as a CD drive. It is closed with the object. With `wait` the
// commands return when they are done.
class VMediaDevice : public VObject {
    VCLASS(VMediaDevice, VObject)
public:
    VMediaDevice() = default;
    VMediaDevice(const VMediaDevice&) = delete;
    VMediaDevice& operator=(const VMediaDevice&) = delete;
    ~VMediaDevice() override;

    unsigned int GetID() const { return fID; }  // 0 while it isn't open

    bool Open(const char* deviceType, unsigned int flags, const char* elementName = nullptr,
              const char* alias = nullptr, bool wait = false);
    bool Close(bool wait = false);
    // The flags tell which of the two positions count: 4 the first, 8 the second.
    bool Play(unsigned int flags = 0, unsigned int from = 0, unsigned int to = 0,
              bool wait = false);
    bool Stop(bool wait = false);
    bool Pause(bool wait = false);
    bool Seek(unsigned int flags, unsigned int to = 0, bool wait = false);

    // Any other command of the system's, with its record.
    bool SendCommand(unsigned int message, unsigned long flags, void* record) const;

    // 0 also when the device can't tell. Positions and lengths are in its time format.
    long GetLength() const;
    long GetLength(unsigned int track) const;
    long GetPosition() const;
    long GetPosition(unsigned int track) const;
    long GetTrackCount() const;
    long GetCurrentTrack() const;
    VMediaDeviceMode GetMode() const;
    bool GetReady() const;
    VMediaDeviceTimeFormat GetTimeFormat() const;
    bool SetTimeFormat(VMediaDeviceTimeFormat format);
    bool GetDoorOpened() const;
    bool SetDoorOpened(bool open);

private:
    unsigned int fID = 0;
};

#pragma GCC visibility pop
