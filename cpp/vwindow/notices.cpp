// News of the machine and of the user's settings.
#include "dbt.h"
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

template <class Structure>
const Structure& Read(long lParam) {
    return *reinterpret_cast<const Structure*>(lParam);
}

bool FireChange(VWindow* window, const VMessage& message, VDeviceChangeEventData& data,
                VDeviceType type = VDeviceType::None) {
    constexpr VDeviceChangeKind kOddKind = DBT_VOLLOCKLOCKRELEASED;
    const auto kind = static_cast<VDeviceChangeKind>(message.wParam);
    data.kind = kind == kOddKind ? 0x45 : kind;
    data.deviceType = type;
    return FireEvent(window, DeviceChangeEvent, &data);
}

// A device that comes or goes.
bool FireForDevice(VWindow* window, const VMessage& message) {
    const auto type =
        static_cast<VDeviceType>(Read<DEV_BROADCAST_HDR>(message.lParam).dbch_devicetype);
    switch (type) {
    case VDeviceType::OEM: {
        const auto& device = Read<DEV_BROADCAST_OEM>(message.lParam);
        VOEMDeviceChangeEventData data;
        data.identifier = device.dbco_identifier;
        data.supportedFunctions = device.dbco_suppfunc;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::DeviceNode: {
        VDevNodeDeviceChangeEventData data;
        data.deviceNode = Read<DEV_BROADCAST_DEVNODE>(message.lParam).dbcd_devnode;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Volume: {
        const auto& device = Read<DEV_BROADCAST_VOLUME>(message.lParam);
        VVolumeDeviceChangeEventData data;
        data.unitMask = device.dbcv_unitmask;
        data.flags = device.dbcv_flags;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Port: {
        VPortDeviceChangeEventData data;
        data.portName = Read<DEV_BROADCAST_PORT>(message.lParam).dbcp_name;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::Network: {
        const auto& device = Read<DEV_BROADCAST_NET>(message.lParam);
        VNetDeviceChangeEventData data;
        data.resource = device.dbcn_resource;
        data.flags = device.dbcn_flags;
        return FireChange(window, message, data, type);
    }
    case VDeviceType::None: break;
    }
    return false;
}

bool FireVolumeLock(VWindow* window, const VMessage& message) {
    const auto& lock = Read<VOLLOCKBROADCAST>(message.lParam);
    VVolumeLockDeviceChangeEventData data;
    data.owner = lock.vlb_owner;
    data.permissions = lock.vlb_perms;
    data.lockType = lock.vlb_lockType;
    data.drive = lock.vlb_drive;
    data.flags = lock.vlb_flags;
    return FireChange(window, message, data);
}

bool FireDeviceEvent(VWindow* window, const VMessage& message) {
    switch (message.wParam) {
    case DBT_APPYBEGIN:
    case DBT_APPYEND:
    case DBT_DEVNODES_CHANGED:
    case DBT_QUERYCHANGECONFIG:
    case DBT_CONFIGCHANGED:
    case DBT_CONFIGCHANGECANCELED:
    case DBT_MONITORCHANGE:
    case DBT_SHELLLOGGEDON: {
        VDeviceChangeEventData data;
        return FireChange(window, message, data);
    }
    case DBT_CONFIGMGAPI32:
    case DBT_NO_DISK_SPACE:
    case DBT_VPOWERDAPI: {
        VDataDeviceChangeEventData data;
        data.data = message.lParam;
        return FireChange(window, message, data);
    }
    }
    // All others bring a structure.
    if (!message.lParam)
        return false;
    if (message.wParam >= DBT_DEVICEARRIVAL && message.wParam <= DBT_DEVICETYPESPECIFIC)
        return FireForDevice(window, message);
    if (message.wParam >= DBT_VOLLOCKQUERYLOCK && message.wParam <= DBT_VOLLOCKUNLOCKFAILED)
        return FireVolumeLock(window, message);
    if (message.wParam != DBT_USERDEFINED)
        return false;
    VUserDefinedDeviceChangeEventData data;
    data.name = Read<DEV_BROADCAST_USERDEFINED>(message.lParam).dbud_szName;
    return FireChange(window, message, data);
}

}  // namespace

bool VWindow::LocalProcessDeviceChange(const VMessage& message, long& result) {
    return FireDeviceEvent(this, message) || DefaultProcess(message, result);
}
