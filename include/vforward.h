// The names of the library's classes, for headers that only point to them.
#pragma once

#pragma GCC visibility push(default)

// Foundation
class VBuffer;
class VClassPerThreadData;
class VCriticalSection;
class VCurrentProcess;
class VCurrentThread;
class VEventSemaphore;
class VFilePath;
class VGlobalMemory;
class VMessageID;
class VModule;
class VObject;
class VPoint;
class VProcess;
class VRange;
class VRect;
class VReferenceObject;
class VRegistryKey;
class VResourceID;
class VSimpleString;
class VSize;
class VString;
class VThread;
class VTime;
struct MSG;
struct VMessage;
struct VMessageFilterData;
template <class T>
class VArray;
template <class T>
class VVector;

// Graphics
class VBitmap;
class VBrush;
class VCanvas;
class VColor;
class VCursor;
class VDisplayCanvas;
class VFont;
class VIcon;
class VImageList;
class VInfoCanvas;
class VMetafile;
class VPalette;
class VPen;
class VPrinterCanvas;
class VRegion;

// Application, events and windows
class VApplication;
class VControl;
class VEventGenerator;
class VForm;
class VModelessDialog;
class VWindow;
struct VEventData;
using VShowStyle = int;  // an SW_ value of the system

// Data binding
class VDataColumn;
class VDataError;
class VDataSource;
class VDataTarget;
class VDataValue;
class VDataValueReference;
class VQuery;
class VTransaction;

#pragma GCC visibility pop
