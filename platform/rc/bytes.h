#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace rc {

// Resources and object files, put together field by field in little-endian order.
class Bytes {
public:
    // The next field, such as Put<uint16_t>(1).
    template <class Field>
    void Put(std::type_identity_t<Field> field) {
        static_assert(std::endian::native == std::endian::little);
        fBytes.append(reinterpret_cast<const char*>(&field), sizeof field);
    }

    // Replaces a field that is there already.
    template <class Field>
    void PutAt(size_t place, std::type_identity_t<Field> field) {
        std::memcpy(&fBytes[place], &field, sizeof field);
    }

    void Append(std::string_view bytes) { fBytes += bytes; }
    void Append(std::u16string_view text) {
        fBytes.append(reinterpret_cast<const char*>(text.data()), 2 * text.size());
    }
    void AppendTerminated(std::u16string_view text) {
        Append(text);
        Put<uint16_t>(0);
    }

    // Fills up to a multiple of the size.
    void Align(size_t size) { fBytes.resize((fBytes.size() + size - 1) / size * size); }

    size_t GetSize() const { return fBytes.size(); }
    const std::string& Get() const { return fBytes; }

private:
    std::string fBytes;
};

}  // namespace rc
