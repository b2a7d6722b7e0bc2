#include "options.h"

#include <algorithm>
#include <cstdio>

#include "vregistry.h"
#include "winreg.h"
#include "winuser.h"

namespace {

constexpr char kFirstShown[] = "First shown";
constexpr char kShowsPaid[] = "Shows paid orders";
constexpr char kUnpaidColor[] = "Color of unpaid orders";
constexpr char kNotesFont[] = "Font of the notes";
constexpr char kCompany[] = "Company";
constexpr char kPlace[] = "Window";

VString ToText(long number) {
    VString text;
    text.Sprintf("%ld", number);
    return text;
}

}  // namespace

Options Options::Read() {
    Options options;
    VRegistryKey stored;
    if (!stored.Open(HKEY_CURRENT_USER, kSettings, KEY_READ))
        return options;
    const auto read = [&](const char* name, long usual) {
        bool isNumber;
        const long value = stored.GetStringValue(name).GetLong(&isNumber);
        return isNumber ? value : usual;
    };
    options.FirstShown =
        static_cast<int>(std::clamp<long>(read(kFirstShown, kAll), kAll, kNotPaid));
    options.ShowsPaid = read(kShowsPaid, true);
    options.UnpaidColor.SetRGB(read(kUnpaidColor, options.UnpaidColor.GetRGB()));
    if (const VFont font(stored.GetStringValue(kNotesFont)); font.GetValid())
        options.NotesFont = font;
    if (stored.HasStringValue(kCompany))
        options.Company = stored.GetStringValue(kCompany);
    return options;
}

bool Options::Write() const {
    VRegistryKey stored;
    return stored.Create(HKEY_CURRENT_USER, kSettings) &&
           stored.SetStringValue(kFirstShown, ToText(FirstShown)) &&
           stored.SetStringValue(kShowsPaid, ToText(ShowsPaid)) &&
           stored.SetStringValue(kUnpaidColor, ToText(UnpaidColor.GetRGB())) &&
           stored.SetStringValue(kNotesFont, NotesFont.GetName()) &&
           stored.SetStringValue(kCompany, Company);
}

void KeepPlace(const VWindow& window) {
    const VWindowPlacement place = window.GetWindowPlacement();
    const VRect& normal = place.normalPosition;
    VString text;
    text.Sprintf("%d %d %d %d %d", normal.x, normal.y, normal.width, normal.height,
                 place.showCommand == SW_SHOWMAXIMIZED);
    VRegistryKey stored;
    if (stored.Create(HKEY_CURRENT_USER, kSettings))
        stored.SetStringValue(kPlace, text);
}

void ReturnToPlace(VWindow& window) {
    VRegistryKey stored;
    if (!stored.Open(HKEY_CURRENT_USER, kSettings, KEY_READ))
        return;
    VRect normal;
    int isMaximized = 0;
    if (std::sscanf(stored.GetStringValue(kPlace).GetAnsiText(), "%d %d %d %d %d", &normal.x,
                    &normal.y, &normal.width, &normal.height, &isMaximized) != 5)
        return;
    VWindowPlacement place = window.GetWindowPlacement();
    place.normalPosition = normal;
    place.showCommand = isMaximized ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    window.SetWindowPlacement(place);
}
