// Numbers and texts as bytes, for what is kept in files: numbers have their lowest byte first.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace platform {

static_assert(std::endian::native == std::endian::little);

template <class T>
concept Number = std::is_arithmetic_v<T> || std::is_enum_v<T>;

class ByteWriter {
public:
    const std::string& GetBytes() const { return fBytes; }

    template <Number T>
    void Put(T value) {
        fBytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void Put(std::string_view text) {
        Put(static_cast<uint32_t>(text.size()));
        fBytes += text;
    }

protected:
    std::string fBytes;
};

// Whatever is read after the end, or after a call of Fail, is zero or empty.
class ByteReader {
public:
    explicit ByteReader(std::string_view bytes) : fRest(bytes) {}

    bool IsAtEnd() const { return fRest.empty(); }
    bool HasFailed() const { return fFailed; }

    template <Number T>
    void Get(T& value) {
        value = {};
        std::string_view bytes = Take(sizeof value);
        if (bytes.empty())
            return;
        if constexpr (std::is_same_v<T, bool>)
            value = bytes[0] != 0;
        else
            std::memcpy(&value, bytes.data(), sizeof value);
    }
    void Get(std::string_view& text) {
        uint32_t length;
        Get(length);
        text = Take(length);
    }

protected:
    std::string_view Take(size_t size) {
        if (size > fRest.size())
            Fail();
        std::string_view taken = fRest.substr(0, fFailed ? 0 : size);
        fRest.remove_prefix(taken.size());
        return taken;
    }
    void Fail() {
        fFailed = true;
        fRest = {};
    }

    std::string_view fRest;

private:
    bool fFailed = false;
};

}  // namespace platform
