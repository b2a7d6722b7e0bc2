// The menu entries of what an object can do.
#include "vapplication/librarytext.h"
#include "vmenu.h"
#include "volecontainer/document.h"

using platform::Held;

namespace {

// An entry may be chosen when its object is long gone.
class VerbItem final : public VMenuItem {
public:
    VerbItem(VOleObject& object, unsigned short id, const VString& text, int verb)
        : VMenuItem(id, text.GetAnsiText()), fObject(&object), fVerb(verb) {}

    bool OnClick() override {
        const VLink<VOleObject> object = fObject;
        const int verb = fVerb;
        if (VMenuItem::OnClick())
            return true;
        if (object && verb == kConvert)
            object->ConvertObject();
        else if (object)
            object->DoVerb(static_cast<VOleObjectVerb>(verb));
        return true;
    }

    static constexpr int kConvert = -1;  // no entry of a menu has a verb below 0

private:
    const VLink<VOleObject> fObject;
    const int fVerb;
};

struct Verb {
    int number;
    VString name;
    bool isGray;
};

// Most objects leave them to what the registry says of their class.
std::vector<Verb> GetVerbs(IOleObject& object, REFCLSID clsid) {
    std::vector<Verb> verbs;
    Held<IEnumOLEVERB> enumerator;
    OLEVERB verb{};
    if (object.EnumVerbs(enumerator.Receive()) != S_OK || !enumerator)
        ::OleRegEnumVerbs(clsid, enumerator.Receive());
    if (!enumerator)
        return verbs;
    while (enumerator->Next(1, &verb, nullptr) == S_OK) {
        if (verb.lVerb >= 0 && verb.grfAttribs & OLEVERBATTRIB_ONCONTAINERMENU)
            verbs.push_back({verb.lVerb, verb.lpszVerbName,
                             static_cast<bool>(verb.fuFlags & (MF_GRAYED | MF_DISABLED))});
        ::CoTaskMemFree(verb.lpszVerbName);
    }
    return verbs;
}

}  // namespace

bool VOleObject::AppendVerbMenu(VMenu* menu, unsigned short firstID, unsigned short lastID,
                                bool addConvert, bool owned) {
    if (!menu || !GetOpened())
        return false;
    const Guard self(*this);
    const Held<IOleObject> object =
        fObject->fKind == ObjectKind::Picture ? nullptr : fObject->fOleObject;
    std::vector<Verb> verbs;
    if (object)
        verbs = GetVerbs(*object.Get(), CLSID(fObject->fClassID));
    std::erase_if(verbs, [&](const Verb& verb) { return firstID + 1 + verb.number > lastID; });
    if (object && addConvert)
        verbs.push_back({VerbItem::kConvert, GetLibraryText(kConvertText), false});
    if (!self)
        return false;
    const VString type = GetUserType(VOleUserType::Short);
    const auto tellLink = [&](const VString& text) {
        return GetLinked() ? GetLibraryText(kLinkedText, text) : text;
    };
    const VString title =
        object ? tellLink(GetLibraryText(kObjectText, type)) : GetLibraryText(kUnknownObjectText);
    const auto add = [&](VMenu& to, const Verb& verb, const VString& text, bool isOwned) {
        const auto id = static_cast<unsigned short>(firstID + 1 + verb.number);
        to.AddItem(new VerbItem(*this, id, text, verb.number), -1, isOwned)->SetGrayed(verb.isGray);
    };
    if (verbs.empty()) {
        add(*menu, {0, {}, true}, title, owned);
    } else if (verbs.size() == 1) {
        // A single verb stands in the menu itself.
        const VString linkedType = tellLink(type);
        add(*menu, verbs[0],
            verbs[0].number == VerbItem::kConvert ? GetLibraryText(kConvertTypeText, linkedType)
                                                  : verbs[0].name + " " + linkedType,
            owned);
    } else {
        VPopupMenu* popup = menu->AddPopup(new VPopupMenu(title.GetAnsiText()), -1, owned);
        for (const Verb& verb : verbs) {
            if (verb.number == VerbItem::kConvert)
                popup->AddSeparator();
            add(*popup, verb, verb.name, true);
        }
    }
    return true;
}
