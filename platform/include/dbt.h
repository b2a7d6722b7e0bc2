// What WM_DEVICECHANGE tells.
#pragma once

#include "windef.h"

constexpr WPARAM DBT_APPYBEGIN = 0x0000;
constexpr WPARAM DBT_APPYEND = 0x0001;
constexpr WPARAM DBT_DEVNODES_CHANGED = 0x0007;
constexpr WPARAM DBT_QUERYCHANGECONFIG = 0x0017;
constexpr WPARAM DBT_CONFIGCHANGED = 0x0018;
constexpr WPARAM DBT_CONFIGCHANGECANCELED = 0x0019;
constexpr WPARAM DBT_MONITORCHANGE = 0x001B;
constexpr WPARAM DBT_SHELLLOGGEDON = 0x0020;
constexpr WPARAM DBT_CONFIGMGAPI32 = 0x0022;
constexpr WPARAM DBT_VXDINITCOMPLETE = 0x0023;
constexpr WPARAM DBT_VOLLOCKQUERYLOCK = 0x8041;
constexpr WPARAM DBT_VOLLOCKLOCKTAKEN = 0x8042;
constexpr WPARAM DBT_VOLLOCKLOCKFAILED = 0x8043;
constexpr WPARAM DBT_VOLLOCKQUERYUNLOCK = 0x8044;
constexpr WPARAM DBT_VOLLOCKLOCKRELEASED = 0x8045;
constexpr WPARAM DBT_VOLLOCKUNLOCKFAILED = 0x8046;
constexpr WPARAM DBT_NO_DISK_SPACE = 0x0047;
constexpr WPARAM DBT_LOW_DISK_SPACE = 0x0048;
constexpr WPARAM DBT_DEVICEARRIVAL = 0x8000;
constexpr WPARAM DBT_DEVICEQUERYREMOVE = 0x8001;
constexpr WPARAM DBT_DEVICEQUERYREMOVEFAILED = 0x8002;
constexpr WPARAM DBT_DEVICEREMOVEPENDING = 0x8003;
constexpr WPARAM DBT_DEVICEREMOVECOMPLETE = 0x8004;
constexpr WPARAM DBT_DEVICETYPESPECIFIC = 0x8005;
constexpr WPARAM DBT_VPOWERDAPI = 0x8100;
constexpr WPARAM DBT_USERDEFINED = 0xFFFF;

// 0x8000 to 0x8005 carry one of the structures below, by the type in its head.
struct DEV_BROADCAST_HDR {
    DWORD dbch_size;
    DWORD dbch_devicetype;
    DWORD dbch_reserved;
};
constexpr DWORD DBT_DEVTYP_OEM = 0;
constexpr DWORD DBT_DEVTYP_DEVNODE = 1;
constexpr DWORD DBT_DEVTYP_VOLUME = 2;
constexpr DWORD DBT_DEVTYP_PORT = 3;
constexpr DWORD DBT_DEVTYP_NET = 4;

struct DEV_BROADCAST_OEM {
    DWORD dbco_size;
    DWORD dbco_devicetype;
    DWORD dbco_reserved;
    DWORD dbco_identifier;
    DWORD dbco_suppfunc;
};

struct DEV_BROADCAST_DEVNODE {
    DWORD dbcd_size;
    DWORD dbcd_devicetype;
    DWORD dbcd_reserved;
    DWORD dbcd_devnode;
};

struct DEV_BROADCAST_VOLUME {
    DWORD dbcv_size;
    DWORD dbcv_devicetype;
    DWORD dbcv_reserved;
    DWORD dbcv_unitmask;
    WORD dbcv_flags;
};

struct DEV_BROADCAST_PORT {
    DWORD dbcp_size;
    DWORD dbcp_devicetype;
    DWORD dbcp_reserved;
    char dbcp_name[1];
};

struct DEV_BROADCAST_NET {
    DWORD dbcn_size;
    DWORD dbcn_devicetype;
    DWORD dbcn_reserved;
    DWORD dbcn_resource;
    DWORD dbcn_flags;
};

// 0x8041 to 0x8046, which have no head.
struct VOLLOCKBROADCAST {
    DWORD vlb_owner;
    BYTE vlb_perms;
    BYTE vlb_lockType;
    BYTE vlb_drive;
    BYTE vlb_flags;
};

// DBT_USERDEFINED.
struct DEV_BROADCAST_USERDEFINED {
    DEV_BROADCAST_HDR dbud_dbh;
    char dbud_szName[1];
};
