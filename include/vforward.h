// The names of the library's classes, for headers that only point to them.
#pragma once

#include "windef.h"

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
class VLocaleID;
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
class VDrawPrimitive;
class VDrawPrimitiveGroup;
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
class VDLLApplication;
class VDialog;
class VDockFixedForm;
class VDockFloatingForm;
class VEventGenerator;
class VExeApplication;
class VForm;
class VInputContext;
class VMDIChild;
class VMDIParent;
class VModelessDialog;
class VModelessPropertySheet;
class VPropertySheet;
class VPropertySheetItem;
class VSplitBar;
class VTimer;
class VWindow;
class VWizard;
enum VDockPosition : int;
enum class VDragMode : int;
enum class VScrollDir : int;
struct VDragInfo;
struct VHotKeyInfo;
struct VWindowPlacement;
using VCallbackProc = long (*)(HWND, UINT, WPARAM, LPARAM);  // of a window or a dialog
using VNotify = unsigned int;                                // what a control reports
using VShowStyle = int;                                      // an SW_ value of the system
using VStyle = uint32_t;                                     // WS_, WS_EX_ and a control's own bits

// What handlers of events are told
struct VActivateEventData;
struct VAfterProcessingEventData;
struct VApplicationEventData;
struct VBeforeProcessingEventData;
struct VCalculateSizeEventData;
struct VCharacterPressEventData;
struct VCompareItemEventData;
struct VContextMenuEventData;
struct VCreateEventData;
struct VDeleteItemEventData;
struct VDeviceChangeEventData;
struct VDisplayChangeEventData;
struct VDockingChangeEventData;
struct VDragEventData;
struct VDrawItemEventData;
struct VDropFileEventData;
struct VEndSessionEventData;
struct VEnterIdleEventData;
struct VEventData;
struct VFindReplaceEventData;
struct VFocusEventData;
struct VGetCursorEventData;
struct VHelpEventData;
struct VHitTestEventData;
struct VInputLangChangeEventData;
struct VInputLangChangeRequestEventData;
struct VKeyPressEventData;
struct VMeasureItemEventData;
struct VMessageEventData;
struct VMessageHookEventData;
struct VMouseEventData;
struct VMoveEventData;
struct VPaintEventData;
struct VPaletteChangedEventData;
struct VPowerEventData;
struct VPrintEventData;
struct VProcessEventData;
struct VPropertySheetEventData;
struct VQueryEndSessionEventData;
struct VQuerySiblingEventData;
struct VResizeEventData;
struct VScrollBarEventData;
struct VSettingChangeEventData;
struct VSysDeadCharEventData;
struct VTimerEventData;
struct VToolTipTextEventData;
struct VUserEventData;

// Menus, accelerators and standard dialogs
class VAcceleratorTable;
class VColorDialog;
class VCommonDialog;
class VFileDialog;
class VFindReplaceDialog;
class VFontDialog;
class VMenu;
class VMenuItem;
class VMenuObject;
class VMessageBox;
class VPageSetupDialog;
class VPopupMenu;
class VPrintDialog;
class VPrinterData;
class VSystemMenu;

// Controls
class VAnimation;
class VButton;
class VCheckBox;
class VColorWell;
class VColumnHeading;
class VComboBox;
class VCommandButton;
class VDataNavigator;
class VFrame;
class VGauge;
class VGrid;
class VGroupBox;
class VHotKey;
class VLabel;
class VListBox;
class VListView;
class VMaskedTextBox;
class VMediaDevice;
class VMediaPlayer;
class VOptionButton;
class VPictureBox;
class VPictureButton;
class VProgressBar;
class VRichTextBox;
class VScrollBar;
class VSlider;
class VStatic;
class VStatusBar;
class VTabControl;
class VTextBox;
class VToolTip;
class VToolbar;
class VTreeView;
class VUpDown;
class VWell;

// Data binding
class VDataColumn;
class VDataError;
class VDataSource;
class VDataTarget;
class VDataValue;
class VDataValueReference;
class VQuery;
class VTransaction;

// Objects of other programs and libraries
class VOleContainer;
class VOleEmbeddedObject;
class VOleObject;
class VOleStorage;
class VOleStream;
class VVariant;

#pragma GCC visibility pop
