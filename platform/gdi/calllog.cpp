#include "gdi/calllog.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory_resource>
#include <unordered_map>
#include <vector>

#include "gdi/bytes.h"
#include "gdi/fields.h"
#include "gdi/metafile.h"

namespace platform {
namespace {

// The fields of a context's state that calls may set, in the order of their numbers.
template <class Value>
constexpr std::array<Value ContextState::*, 0> kFields;
template <>
constexpr std::array kFields<int> = {&ContextState::backMode,     &ContextState::mixMode,
                                     &ContextState::fillMode,     &ContextState::stretchMode,
                                     &ContextState::arcDirection, &ContextState::textAlign,
                                     &ContextState::textSpacing};
template <>
constexpr std::array kFields<COLORREF> = {&ContextState::textColor, &ContextState::backColor};
template <>
constexpr std::array kFields<POINT> = {&ContextState::position};
template <>
constexpr std::array kFields<Mapping> = {&ContextState::mapping};
template <>
constexpr std::array kFields<Selection> = {&ContextState::pen, &ContextState::brush,
                                           &ContextState::font, &ContextState::palette};

// The kind of object that a selection of the same number takes.
constexpr Kind kSelected[] = {Kind::Pen, Kind::Brush, Kind::Font, Kind::Palette};

template <class Font, class Visit>
void VisitFont(Font& font, Visit visit) {
    visit(font.lfHeight), visit(font.lfWidth), visit(font.lfEscapement);
    visit(font.lfOrientation), visit(font.lfWeight), visit(font.lfItalic);
    visit(font.lfUnderline), visit(font.lfStrikeOut), visit(font.lfCharSet);
    visit(font.lfOutPrecision), visit(font.lfClipPrecision), visit(font.lfQuality);
    visit(font.lfPitchAndFamily);
    for (auto& character : font.lfFaceName)
        visit(character);
}

}  // namespace

// A call is its number in DrawingCall and its fields in their order.
class CallWriter : public ByteWriter {
public:
    using ByteWriter::Put;

    template <class T>
    void Put(std::span<const T> values) {
        Put(static_cast<uint32_t>(values.size()));
        for (const T& value : values)
            Put(value);
    }
    void Put(std::u16string_view text) { Put(std::span(text.data(), text.size())); }
    template <class Value>
    void Put(Value ContextState::*field) {
        auto& fields = kFields<Value>;
        Put(static_cast<uint8_t>(std::find(fields.begin(), fields.end(), field) - fields.begin()));
    }
    void Put(const Selection& selection) { PutObject(selection.object.Get()); }
    void Put(const Brush* brush) { PutObject(brush); }
    void Put(const Metafile* metafile) { Put(std::string_view(metafile->ToBytes())); }
    void Put(const Region* region) {
        Put(region != nullptr);
        if (region)
            Put(region->GetRectangles());
    }

    template <class Struct>
    void Put(const Struct& fields) requires std::is_class_v<Struct> {
        VisitFields(fields, [this](const auto& field) { this->Put(field); });
    }

    // Only the part of the source that is used.
    void Put(const call::Blit& blit) {
        const RECT& from = blit.from;
        RECT part = Intersection(Ordered(from), blit.source->GetBounds());
        if (IsEmpty(part))
            part = {0, 0, 1, 1};
        Put(blit.to);
        PutPixels(*blit.source, part);
        Put(RECT{from.left - part.left, from.top - part.top, from.right - part.left,
                 from.bottom - part.top});
        Put(blit.sourceBackground);
        Put(blit.rop);
    }

private:
    void PutPixels(const Surface& surface, const RECT& part) {
        const int width = part.right - part.left;
        Put(surface.IsMonochrome());
        Put(width);
        Put(part.bottom - part.top);
        for (int y = part.top; y < part.bottom; ++y)
            fBytes.append(reinterpret_cast<const char*>(surface.GetRow(y) + part.left),
                          width * sizeof(uint32_t));
    }

    // A number, from 1 on, and the first time what it stands for.
    void PutObject(const GdiObject* object) {
        if (!object)
            return Put(uint32_t{0});
        auto number = static_cast<uint32_t>(fObjects.size() + 1);
        auto [known, isNew] = fObjects.try_emplace(object, Written{number, object});
        Put(known->second.number);
        if (!isNew)
            return;
        Put(object->GetKind());
        switch (object->GetKind()) {
        case Kind::Pen: {
            LOGPEN pen;
            object->Describe(&pen, sizeof pen);
            return Put(pen);
        }
        case Kind::Font:
            return VisitFont(static_cast<const Font&>(*object).GetDescription(),
                             [this](auto value) { Put(value); });
        case Kind::Palette:
            return Put(std::span(static_cast<const Palette&>(*object).GetEntries()));
        default: return PutBrush(static_cast<const Brush&>(*object));
        }
    }

    void PutBrush(const Brush& brush) {
        Put(brush.GetStyle());
        Put(brush.GetColor());
        Put(brush.GetHatch());
        if (brush.GetStyle() == BS_PATTERN)
            PutPixels(brush.GetPattern(), brush.GetPattern().GetBounds());
    }

    struct Written {
        uint32_t number;
        Ref<const GdiObject> object;  // kept, or another one might take its address
    };
    std::unordered_map<const GdiObject*, Written> fObjects;
};

namespace {

// Reads calls that may come from a damaged file. What a call refers to stays until the next one.
class CallReader : public ByteReader {
public:
    using ByteReader::ByteReader;

    // Where the next call's kind is in DrawingCall.
    size_t ReadIndex() {
        uint8_t index = 0;
        Get(index);
        return index;
    }
    template <class AnyCall>
    DrawingCall Read() {
        fMemory.release();
        AnyCall call{};
        Get(call);
        return call;
    }

private:
    using ByteReader::Get;

    template <class T>
    void Get(std::span<const T>& values) {
        uint32_t count = 0;
        Get(count);
        if (count > fRest.size() / sizeof(T))
            return Fail();
        T* read = static_cast<T*>(fMemory.allocate(count * sizeof(T), alignof(T)));
        for (uint32_t i = 0; i < count; ++i)
            Get(*new (read + i) T());
        values = {read, count};
    }
    void Get(std::u16string_view& text) {
        std::span<const char16_t> characters;
        Get(characters);
        text = {characters.data(), characters.size()};
    }
    template <class Value>
    void Get(Value ContextState::*& field) {
        uint8_t number = 0;
        Get(number);
        if (number >= kFields<Value>.size())
            return Fail();
        field = kFields<Value>[number];
    }
    void Get(Mapping& mapping) {
        GetFields(mapping);
        if (!mapping.windowExtent.cx || !mapping.windowExtent.cy)
            Fail();
    }
    void Get(const Brush*& brush) {
        Ref<GdiObject> object = GetObject();
        if (object && object->GetKind() != Kind::Brush)
            return Fail();
        brush = static_cast<Brush*>(object.Get());
    }
    void Get(const Region*& region) {
        bool isThere = false;
        Get(isThere);
        if (!isThere)
            return;
        std::span<const RECT> rectangles;
        Get(rectangles);
        if (std::ranges::any_of(rectangles, [](const RECT& r) { return platform::IsEmpty(r); }))
            return Fail();
        fRegion = Region(rectangles);
        region = &fRegion;
    }
    // A clip region may be missing, which means everything; one to fill may not.
    void Get(call::FillRegion& fill) {
        GetFields(fill);
        if (!fill.region || !fill.brush)
            Fail();
    }
    // Contexts keep all other coordinates within these limits.
    void Get(call::Blit& blit) {
        GetFields(blit);
        blit.from = Limited(blit.from);
    }
    void Get(const Metafile*& metafile) {
        std::string_view bytes;
        Get(bytes);
        fMetafile = Metafile::FromBytes(bytes);
        metafile = fMetafile.Get();
        if (!metafile)
            Fail();
    }
    void Get(const Surface*& surface) {
        fSurface = GetPixels();
        surface = &fSurface;
    }
    void Get(call::Polygons& polygons) {
        GetFields(polygons);
        int64_t points = 0;
        for (int count : polygons.counts)
            points += std::max(count, 0);
        if (points > static_cast<int64_t>(polygons.points.size()))
            Fail();
    }
    void Get(call::Set<Selection>& set) {
        Get(set.field);
        set.value.object = GetObject();
        size_t number = std::find(kFields<Selection>.begin(), kFields<Selection>.end(), set.field) -
                        kFields<Selection>.begin();
        if (HasFailed() || !set.value.object || set.value.object->GetKind() != kSelected[number])
            Fail();
    }
    template <class Struct>
    void Get(Struct& fields) requires std::is_class_v<Struct> {
        GetFields(fields);
    }
    template <class Struct>
    void GetFields(Struct& fields) {
        VisitFields(fields, [this](auto& field) { this->Get(field); });
    }

    Surface GetPixels();
    Ref<GdiObject> GetObject();
    Ref<GdiObject> MakeObject();

    std::vector<Ref<GdiObject>> fObjects;
    std::pmr::monotonic_buffer_resource fMemory;
    Region fRegion;
    Surface fSurface;
    Ref<Metafile> fMetafile;
};

Surface CallReader::GetPixels() {
    bool isMonochrome = false;
    uint32_t width = 0, height = 0;
    Get(isMonochrome), Get(width), Get(height);
    if (uint64_t{width} * height > fRest.size() / sizeof(uint32_t)) {
        Fail();
        return {};
    }
    Surface surface(static_cast<int>(width), static_cast<int>(height), isMonochrome);
    if (!surface)
        Fail();
    for (int y = 0; y < surface.GetHeight(); ++y) {
        std::string_view row = Take(width * sizeof(uint32_t));
        std::memcpy(surface.GetRow(y), row.data(), row.size());
    }
    return surface;
}

Ref<GdiObject> CallReader::GetObject() {
    uint32_t number = 0;
    Get(number);
    if (!number)
        return {};
    if (number == fObjects.size() + 1)
        fObjects.push_back(MakeObject());
    if (number > fObjects.size()) {
        Fail();
        return {};
    }
    return fObjects[number - 1];
}

Ref<GdiObject> CallReader::MakeObject() {
    Kind kind{};
    Get(kind);
    switch (kind) {
    case Kind::Pen: {
        LOGPEN pen{};
        Get(pen);
        if (pen.lopnStyle > PS_INSIDEFRAME)
            break;
        return new Pen(pen);
    }
    case Kind::Brush: {
        UINT style = 0;
        COLORREF color = 0;
        int hatch = 0;
        Get(style), Get(color), Get(hatch);
        if (style == BS_PATTERN)
            return new Brush({BS_PATTERN, 0, 0}, GetPixels());
        if (style > BS_HATCHED || hatch < HS_HORIZONTAL || hatch > HS_DIAGCROSS)
            break;
        return new Brush({style, color, hatch});
    }
    case Kind::Font: {
        LOGFONT font{};
        VisitFont(font, [this](auto& value) { Get(value); });
        // The font of contexts without a chosen one is as large on paper as on the screen.
        if (const Ref<Font> usual = FromHandle<Font>(GetStockObject(SYSTEM_FONT));
            usual && !std::memcmp(&usual->GetDescription(), &font, sizeof font))
            return usual;
        return Font::Get(font);
    }
    case Kind::Palette: {
        std::span<const PALETTEENTRY> entries;
        Get(entries);
        return new Palette({entries.begin(), entries.end()});
    }
    default: break;
    }
    Fail();
    return {};
}

template <size_t... kIndexes>
constexpr auto MakeReaders(std::index_sequence<kIndexes...>) {
    return std::array{&CallReader::Read<std::variant_alternative_t<kIndexes, DrawingCall>>...};
}

}  // namespace

CallLog::CallLog() : fWriter(new CallWriter) {}

CallLog::~CallLog() = default;

void CallLog::Add(const DrawingCall& call) {
    fWriter->Put(static_cast<uint8_t>(call.index()));
    std::visit([this](const auto& fields) { fWriter->Put(fields); }, call);
}

void CallLog::Add(const ContextState& state) {
    auto add = [&](auto& fields) {
        for (auto field : fields)
            Add(call::Set{field, state.*field});
    };
    add(kFields<int>), add(kFields<COLORREF>), add(kFields<POINT>);
    add(kFields<Mapping>), add(kFields<Selection>);
    Add(call::Clip{state.clip ? &*state.clip : nullptr});
}

const std::string& CallLog::GetBytes() const {
    return fWriter->GetBytes();
}

bool ReadCalls(std::string_view bytes, const std::function<void(const DrawingCall&)>& perform) {
    constexpr auto kReaders =
        MakeReaders(std::make_index_sequence<std::variant_size_v<DrawingCall>>());
    CallReader reader(bytes);
    while (!reader.IsAtEnd()) {
        size_t index = reader.ReadIndex();
        if (index >= kReaders.size())
            return false;
        DrawingCall call = (reader.*kReaders[index])();
        if (reader.HasFailed())
            return false;
        perform(call);
    }
    return true;
}

void Perform(const DrawingCall& call, DeviceContext& context) {
    std::visit([&](const auto& any) { any.Perform(context); }, call);
}

}  // namespace platform
