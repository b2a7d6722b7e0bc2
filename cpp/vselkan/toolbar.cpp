#include <limits>
#include <optional>

#include "vapplication.h"
#include "vbitmap.h"
#include "vicon.h"
#include "vresourceid/reader.h"
#include "vselkan.h"
#include "winuser.h"

using VResourceToolbar = VSelkanToolbarData::VResourceToolbar;

static constexpr int kFirstHandle = 100;

// --- Reading ---

static int32_t ReadNumber(ResourceReader& reader) {
    return static_cast<int32_t>(reader.ReadDword());
}

// The first of the records, which is taken off them; null when it isn't whole.
static std::optional<VToolbarItemInfo> TakeButton(std::span<const uint8_t>& records) {
    ResourceReader reader(records);
    VToolbarItemInfo button;
    button.style = reader.ReadDword();
    button.imageIndex = ReadNumber(reader);
    button.stringIndex = ReadNumber(reader);
    for (bool* flag : {&button.enabled, &button.checked, &button.pressed, &button.indeterminate,
                       &button.hidden, &button.lineBreak, &button.onToolbar})
        *flag = reader.ReadByte();
    reader.Skip(1);
    const size_t lengths[] = {reader.ReadDword(), reader.ReadDword()};
    VString* const texts[] = {&button.text, &button.toolTipText};
    for (int i = 0; i < 2; i++) {
        const size_t start = reader.GetPlace();
        reader.Skip(lengths[i] + 1);
        if (reader.HasFailed())
            return std::nullopt;
        *texts[i] = VString(reinterpret_cast<const char*>(&records[start]), lengths[i]);
    }
    records = records.subspan(reader.GetPlace());
    return button;
}

// Buttons that are counted but missing stay as they are by default. Their handles have 16 bits.
static std::optional<VResourceToolbar> Read(std::span<const uint8_t> bytes) {
    constexpr size_t kHeaderSize = 36, kBitmapSize = 12;
    constexpr int kMostButtons = std::numeric_limits<uint16_t>::max() - kFirstHandle;
    if (bytes.size() < kHeaderSize)
        return std::nullopt;
    VResourceToolbar toolbar;
    ResourceReader reader(bytes);
    for (bool* flag : {&toolbar.hasStandardImages, &toolbar.hasViewImages, &toolbar.hasLargeImages})
        *flag = reader.ReadByte();
    reader.Skip(1);
    for (int* measure : {&toolbar.bitmapSize.width, &toolbar.bitmapSize.height,
                         &toolbar.buttonSize.width, &toolbar.buttonSize.height})
        *measure = ReadNumber(reader);
    const int buttonCount = ReadNumber(reader);
    reader.Skip(4);
    const int bitmapCount = ReadNumber(reader);
    if (buttonCount < 0 || buttonCount > kMostButtons || bitmapCount < 0)
        return std::nullopt;

    std::span<const uint8_t> records = bytes.subspan(kHeaderSize);
    toolbar.buttons.SetCount(buttonCount);
    for (int i = 0; i < buttonCount; i++) {
        const auto button = TakeButton(records);
        if (!button) {
            records = {};
            break;
        }
        toolbar.buttons[i] = *button;
        toolbar.buttons[i].handle = VToolbarItemHandle(kFirstHandle + i);
    }

    if (records.size() / kBitmapSize < static_cast<size_t>(bitmapCount))
        return std::nullopt;
    ResourceReader bitmaps(records);
    toolbar.bitmaps.SetCount(bitmapCount);
    for (int i = 0; i < bitmapCount; i++) {
        const int resource = ReadNumber(bitmaps), count = ReadNumber(bitmaps);
        toolbar.bitmaps[i] = {resource, count, bitmaps.ReadDword() != 0};
    }
    return toolbar;
}

// --- Building ---

VSelkanToolbarData::VSelkanToolbarData(const VSelkanToolbarEventList* events, VObject* target,
                                       VToolbar* toolbar)
    : fTarget(target), fToolbar(toolbar) {
    for (; events->eventID != NullEvent && events->handler; events++)
        fEvents.push_back(*events);
    toolbar->SetEventHandler(ClickEvent, this, &VSelkanToolbarData::ToolbarEventHandler);
}

VSelkanToolbarData::~VSelkanToolbarData() {
    if (fToolbar)
        fToolbar->RemoveEventHandler(ClickEvent, this, &VSelkanToolbarData::ToolbarEventHandler);
}

bool VSelkanToolbarData::BuildToolbar(const VResourceID& resource, HINSTANCE module) {
    const auto description = Read(FindResourceBytes(module, resource, RT_RCDATA));
    return description && BuildToolbar(*description, module);
}

// Over light gray, which is transparent on toolbars.
static VBitmap LoadIconBitmap(int resource, const VSize& size, HINSTANCE module) {
    const HANDLE image = ::LoadImage(module, VResourceID(resource).GetName(), IMAGE_ICON,
                                     size.width, size.height, LR_LOADMAP3DCOLORS);
    VBitmap bitmap;
    bitmap.Create(VIcon(static_cast<HICON>(image), true), nullptr, nullptr);
    return bitmap;
}

bool VSelkanToolbarData::AddBitmaps(const VResourceToolbar& description, HINSTANCE module) const {
    for (const VResourceToolbar::Bitmap& bitmap : description.bitmaps) {
        const VBitmap pictures =
            bitmap.isIcon ? LoadIconBitmap(bitmap.resource, description.bitmapSize, module)
                          : VBitmap(VResourceID(bitmap.resource), module);
        if (!pictures.GetValid() || !fToolbar->AddBitmap(pictures, bitmap.count))
            return false;
    }
    return true;
}

bool VSelkanToolbarData::BuildToolbar(const VResourceToolbar& description, HINSTANCE module) {
    if (!module)
        module = VApplication::GetExecutableModule().GetHandle();
    if (!fToolbar)
        return false;
    fButtons = description.buttons;
    fToolbar->SetButtonSize(description.buttonSize);
    fToolbar->SetBitmapSize(description.bitmapSize);
    if (description.hasStandardImages)
        fToolbar->AddBitmap(true, description.hasLargeImages);
    if (description.hasViewImages)
        fToolbar->AddBitmap(false, description.hasLargeImages);
    bool isBuilt = AddBitmaps(description, module);
    if (fButtons.GetCount())
        isBuilt = fToolbar->Add(fButtons);
    constexpr int kWide = 10000;
    fToolbar->CalculateSize(VRect(0, 0, kWide, kWide), true);
    if (fToolbar->GetDockedPosition() == VDockNone)
        fToolbar->SetWidth(kWide);
    return isBuilt;
}

VToolbarItemHandle VSelkanToolbarData::GetHandle(unsigned int index) const {
    return fButtons[static_cast<int>(index)].handle;
}

bool VSelkanToolbarData::ToolbarEventHandler(VObject* source, VToolbarEventData* data) {
    for (const VSelkanToolbarEventList& event : fEvents)
        if (event.eventID == data->eventID && event.button == data->handle)
            return event.handler(fTarget, source, data);
    return false;
}
