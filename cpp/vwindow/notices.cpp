// News of the machine and of the user's settings.
#include "vwindow/dispatch.h"
#include "vwindowevent.h"
#include "winuser.h"

bool VWindow::LocalProcessDisplayChange(const VMessage& message, long& result) {
    VDisplayChangeEventData data;
    data.bitsPerPixel = LOWORD(message.wParam);
    data.width = LOWORD(message.lParam);
    data.height = HIWORD(message.lParam);
    return FireEvent(this, DisplayChangeEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessPower(const VMessage& message, long& result) {
    VPowerEventData data;
    data.event = message.wParam;
    data.data = message.lParam;
    return FireEvent(this, PowerBroadcastEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessSettingChange(const VMessage& message, long& result) {
    VSettingChangeEventData data;
    data.flag = message.wParam;
    data.section = reinterpret_cast<const char*>(message.lParam);
    return FireEvent(this, SettingChangeEvent, &data) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessUserChanged(const VMessage& message, long& result) {
    return FireEvent(this, UserChangedEvent) || DefaultProcess(message, result);
}

bool VWindow::LocalProcessInputLangChange(const VMessage& message, long& result) {
    VInputLangChangeEventData data;
    data.characterSet = message.wParam;
    data.layout = message.lParam;
    const Guard self(*this);
    CallEventHandler(InputLangChangeEvent, this, &data);
    return !self || DefaultProcess(message, result);
}

bool VWindow::LocalProcessInputLangChangeRequest(const VMessage& message, long& result) {
    VInputLangChangeRequestEventData data;
    data.systemCharacterSet = message.wParam;
    data.layout = message.lParam;
    if (!FireEvent(this, InputLangChangeRequestEvent, &data) && data.result)
        return DefaultProcess(message, result);
    result = data.result;
    return true;
}

// --- Devices ---

namespace {

// What the system tells of a device. All structures begin alike, and lParam leads to one of them.
struct Broadcast {
    DWORD size;
    DWORD deviceType;
    DWORD reserved;
};
struct OEMBroadcast : Broadcast {
    DWORD identifier;
    DWORD supportedFunctions;
};
struct DevNodeBroadcast : Broadcast {
    DWORD deviceNode;
};
struct VolumeBroadcast : Broadcast {
    DWORD unitMask;
    WORD flags;
};
struct NamedBroadcast : Broadcast {
    char name[1];
};
struct NetBroadcast : Broadcast {
    DWORD resource;
    DWORD flags;
};
struct VolumeLock {
    DWORD owner;
    BYTE permissions;
    BYTE lockType;
    BYTE drive;
    BYTE flags;
};

template <class Structure>
const Structure& Read(long lParam) {
    return *reinterpret_cast<const Structure*>(lParam);
}

bool FireChange(VWindow* window, const VMessage& message, VDeviceChangeEventData& data,
                VDeviceType type = VDeviceType::None) {
    constexpr VDeviceChangeKind kOddKind = 0x8045;
    const auto kind = static_cast<VDeviceChangeKind>(message.wParam);
    data.kind = kind == kOddKind ? 0x45 : kind;
    data.deviceType = type;
    return FireEvent(window, DeviceChangeEvent, &data);
}

// A device that comes or goes.
bool FireForDevice(VWindow* window, const VMessage& message) {
    const auto type = static_cast<VDeviceType>(Read<Broadcast>(message.lParam).deviceType);
    switch (type) {
    case VDeviceType::OEM: {
        const auto& device = Read<OEMBroadcast>(message.lParam);
        VOEMDeviceChangeEventData data;
        data.identifier = device.identifier;
        data.supportedFunctions = device.supportedFunctions;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::DeviceNode: {
        VDevNodeDeviceChangeEventData data;
        data.deviceNode = Read<DevNodeBroadcast>(message.lParam).deviceNode;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Volume: {
        const auto& device = Read<VolumeBroadcast>(message.lParam);
        VVolumeDeviceChangeEventData data;
        data.unitMask = device.unitMask;
        data.flags = device.flags;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Port: {
        VPortDeviceChangeEventData data;
        data.portName = Read<NamedBroadcast>(message.lParam).name;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Network: {
        const auto& device = Read<NetBroadcast>(message.lParam);
        VNetDeviceChangeEventData data;
        data.resource = device.resource;
        data.flags = device.flags;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::None: break;
    }
    return false;
}

bool FireVolumeLock(VWindow* window, const VMessage& message) {
    const auto& lock = Read<VolumeLock>(message.lParam);
    VVolumeLockDeviceChangeEventData data;
    data.owner = lock.owner;
    data.permissions = lock.permissions;
    data.lockType = lock.lockType;
    data.drive = lock.drive;
    data.flags = lock.flags;
    return FireChange(window, message, data);
}

bool FireDeviceEvent(VWindow* window, const VMessage& message) {
    switch (message.wParam) {
    case 0x0000:  // DBT_APPYBEGIN
    case 0x0001:  // DBT_APPYEND
    case 0x0007:  // DBT_DEVNODES_CHANGED
    case 0x0017:  // DBT_QUERYCHANGECONFIG
    case 0x0018:  // DBT_CONFIGCHANGED
    case 0x0019:  // DBT_CONFIGCHANGECANCELED
    case 0x001B:  // DBT_MONITORCHANGE
    case 0x0020:  // DBT_SHELLLOGGEDON
    {
        VDeviceChangeEventData data;
        return FireChange(window, message, data);
    }
    case 0x0022:  // DBT_CONFIGMGAPI32
    case 0x0047:  // DBT_NO_DISK_SPACE
    case 0x8100:  // DBT_VPOWERDAPI
    {
        VDataDeviceChangeEventData data;
        data.data = message.lParam;
        return FireChange(window, message, data);
    }
    }
    // All others bring a structure.
    if (!message.lParam)
        return false;
    if (message.wParam >= 0x8000 && message.wParam <= 0x8005)
        return FireForDevice(window, message);
    if (message.wParam >= 0x8041 && message.wParam <= 0x8046)
        return FireVolumeLock(window, message);
    if (message.wParam != 0xFFFF)  // DBT_USERDEFINED
        return false;
    VUserDefinedDeviceChangeEventData data;
    data.name = Read<NamedBroadcast>(message.lParam).name;
    return FireChange(window, message, data);
}

}  // namespace

bool VWindow::LocalProcessDeviceChange(const VMessage& message, long& result) {
    return FireDeviceEvent(this, message) || DefaultProcess(message, result);
}
