// Events by number. Applications have events of their own as well: VEventGenerator::EventID gives a
// name its number, from 0xC000 up.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)

using VEventID = int32_t;

// In a namespace of their own, since the platform has a function CreateEvent: beside windows.h that
// event is VEvents::CreateEvent.
namespace VEvents {

enum VBuiltInEvent : VEventID {
    // Every message of a window, before and after it is processed
    BeforeProcessingEvent = 0,
    AfterProcessingEvent,

    // What happens to windows and in them
    MouseMoveEvent = 2,
    GetCursorEvent,
    GotFocusEvent,
    LostFocusEvent,
    ValidateEvent,
    PositionChangingEvent,
    SizeChangingEvent,
    PositionChangedEvent,
    EraseBackgroundEvent,
    PaintEvent,
    NonClientPaintEvent,
    ResizeEvent,
    NotifyEvent,
    CommandEvent,
    SystemCommandEvent,
    ControlColorEvent,
    NeedToolTipTextEvent,
    MoveEvent,
    ScrollEvent,
    UpdateEvent,
    ChangeEvent,
    PaletteChangedEvent,
    QueryNewPaletteEvent,
    ClientRectChangeEvent,
    ShowEvent,
    HideEvent,

    // Nothing: all handlers were removed
    NullEvent = 28,

    // Unknown
    UnknownEvent = 29,

    // Clicks, the buttons of the mouse, selection
    ClickEvent = 30,
    DoubleClickEvent,
    LeftButtonUpEvent,
    LeftButtonDownEvent,
    LeftButtonDoubleEvent,
    MiddleButtonUpEvent,
    MiddleButtonDownEvent,
    MiddleButtonDoubleEvent,
    RightButtonUpEvent,
    RightButtonDownEvent,
    RightButtonDoubleEvent,
    SelectEvent,
    DropDownEvent,
    DropDownSelectEvent,
    SelectChangingEvent,
    ContextMenuEvent,

    // Dragging and dropping
    DragContinueEvent = 46,
    DragDropEvent,
    DragEndEvent,
    DragEnterEvent,
    DragFeedbackEvent,
    DragLeaveEvent,
    DragOverEvent,
    DragStartEvent,
    DragScrollEvent,
    DragFillEvent,

    // The life of a menu and of the application
    InitializeEvent = 56,
    StartEvent,
    RunEvent,
    EndEvent,

    // Dialogs, property sheets and wizards
    QuerySiblingEvent = 60,
    PageSelectEvent,
    PageUnselectEvent,
    ApplyNowOrOKEvent,
    OKEvent,
    CancelEvent,
    HelpEvent,
    ContextHelpEvent,
    BackEvent,
    NextEvent,
    FinishEvent,
    QueryCancelEvent,

    // Items of lists, trees, grids and owner-drawn controls
    BeginLabelEditEvent = 72,
    EndLabelEditEvent,
    ExpandEvent,
    CollapseEvent,
    MeasureItemEvent,
    DrawItemEvent,
    CompareItemEvent,
    DeleteItemEvent,
    InsertItemEvent,
    DropFileEvent,
    ColumnClickEvent,

    // Windows: timers, keys, menus, state
    UserEvent = 83,
    CloseEvent,
    RightClickEvent,
    MessageHookEvent,
    CreateEvent,
    DestroyEvent,
    TimerEvent,
    HitTestEvent,
    KeyUpEvent,
    KeyDownEvent,
    SystemKeyDownEvent,
    CharacterPressEvent,
    MenuSelectEvent,
    InitPopupMenuEvent,
    InitMenuEvent,
    PrivateMessageEvent,
    MinimizeEvent,
    MaximizeEvent,
    RestoreEvent,
    ActivateEvent,
    DeactivateEvent,
    EnterIdleEvent,
    CancelModeEvent,
    PrintEvent,
    PrintClientEvent,
    FindReplaceEvent,
    BeginOwnerDrawEvent,
    EndOwnerDrawEvent,

    // Data that controls show
    DataAvailableEvent = 111,
    DataRequestEvent,
    DataOpenEvent,
    DataCloseEvent,
    DataLookupItemEvent,
    DataGuardRowEvent,

    // The end of the user's session
    EndSessionEvent = 117,
    QueryEndSessionEvent,

    // Processes and threads that come to use a library, or leave it
    ProcessAttachEvent = 119,
    ProcessDetachEvent,
    ThreadAttachEvent,
    ThreadDetachEvent,

    // Single kinds of controls
    NeedItemTextEvent = 123,
    CalculateSizeEvent,
    MediaNotifyErrorEvent,
    MediaNotifyMediaEvent,
    MediaNotifyModeEvent,
    MediaNotifyPosEvent,
    MediaNotifySizeEvent,
    AnimationStartEvent,
    AnimationStopEvent,
    ToolbarDragBeginEvent,
    ToolbarDragEndEvent,
    DeltaPositionEvent,

    // Standard dialogs and docking
    NewFileTypeEvent = 135,
    SharingViolationEvent,
    InitializationDoneEvent,
    FolderChangeEvent,
    DockingChangeEvent,
    CommonDialogPromptEvent,

    // News from the system
    DeviceChangeEvent = 141,
    DisplayChangeEvent,
    PowerBroadcastEvent,
    SettingChangeEvent,
    UserChangedEvent,
    InputLangChangeEvent,
    InputLangChangeRequestEvent,
    SysColorChangeEvent,
    SysDeadCharEvent,

    // Objects that are active in place, and controls of others
    CanInplaceActivateEvent = 150,
    PropertyRequestEditEvent,
    PropertyChangedEvent,
    InplaceActivateEvent,
    InplaceDeactivateEvent,
    UIActivateEvent,
    UIDeactivateEvent,
    PosRectChangeEvent,
    SetStatusTextEvent,
    RequestBorderSpaceEvent,
    SetBorderSpaceEvent,
    GetBorderEvent,
    ViewChangeEvent,
    UpdateExtentsEvent,
    SimpleFramePreMessageFilterEvent,
    SimpleFramePostMessageFilterEvent,
    NewObjectEvent,

    // Automation and objects that keep themselves in a storage
    QueryInterfaceEvent = 167,
    AutomationErrorEvent,
    PersistenceInitNewEvent,
    PersistenceLoadEvent,
    PersistenceSaveEvent,
    PersistenceSaveCompletedEvent,
    PersistenceHandsOffEvent,
    PersistenceMaximumSizeEvent,
    ShowWindowEvent,
    ViewableObjectDrawEvent,

    // Queries and transactions
    ConnectEvent = 177,
    DisconnectEvent,
    FetchDataEvent,
    MoveCursorEvent,
    AdjustCursorEvent,
    ValidateDataEvent,
    QueryBusyEvent,
    BeginFetchDataEvent,
    BeginMoveCursorEvent,
    QueryOpenEvent,
    QueryCloseEvent,
    QueryPrepareEvent,
    DatabaseErrorEvent,
};

}  // namespace VEvents
using namespace VEvents;

#pragma GCC visibility pop
