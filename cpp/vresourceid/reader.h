// Menu and dialog resources, field by field. Their numbers have the lowest byte first, and their
// texts end with a zero; items begin at multiples of 4, counted from the resource's start.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>

#include "vresourceid.h"

// The bytes of a resource of a module; empty when there is none. They stay as long as the module.
std::span<const uint8_t> FindResourceBytes(HINSTANCE module, const VResourceID& id,
                                           const char* type);

// Beyond the end everything is 0, and the reader has failed.
class ResourceReader {
public:
    explicit ResourceReader(std::span<const uint8_t> bytes) : fBytes(bytes) {}

    bool HasFailed() const { return fFailed; }
    size_t GetPlace() const { return fPlace; }

    void Skip(size_t size) {
        fFailed |= size > fBytes.size() - fPlace;
        fPlace = fFailed ? fBytes.size() : fPlace + size;
    }
    void Align() { Skip(std::min(-fPlace & 3, fBytes.size() - fPlace)); }

    uint8_t ReadByte() {
        const size_t place = fPlace;
        Skip(1);
        return fFailed ? 0 : fBytes[place];
    }
    uint16_t ReadWord() {
        const size_t place = fPlace;
        Skip(2);
        return fFailed ? 0 : fBytes[place] | fBytes[place + 1] << 8;
    }
    uint32_t ReadDword() {
        const uint32_t low = ReadWord();
        return low | static_cast<uint32_t>(ReadWord()) << 16;
    }
    std::u16string ReadText() {
        std::u16string text;
        while (const char16_t unit = ReadWord())
            text += unit;
        return text;
    }

private:
    const std::span<const uint8_t> fBytes;
    size_t fPlace = 0;
    bool fFailed = false;
};
