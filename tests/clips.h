// Makes AVI files for tests: pictures of 8-bit pixels, plain or packed, in the colours black,
// white, red and green.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

inline std::string Number(uint32_t value, int bytes = 4) {
    std::string text;
    for (int i = 0; i < bytes; i++)
        text += static_cast<char>(value >> 8 * i);
    return text;
}

inline std::string Chunk(const std::string& name, const std::string& data) {
    return name + Number(static_cast<uint32_t>(data.size())) + data +
           std::string(data.size() % 2, '\0');
}

inline std::string MakeClip(int width, int height, const std::vector<std::string>& frames,
                            bool isPacked = false, const std::string& stream = "vids") {
    const std::string format = Number(40) + Number(width) + Number(height) + Number(1, 2) +
                               Number(8, 2) + Number(isPacked) + Number(0) + Number(0) + Number(0) +
                               Number(4) + Number(0) + Number(0) + Number(0xFFFFFF) +
                               Number(0xFF0000) + Number(0x00FF00);
    std::string movie = "movi";
    for (const std::string& frame : frames)
        movie += Chunk(isPacked ? "00dc" : "00db", frame);
    constexpr uint32_t kMicroseconds = 20000;
    return Chunk("RIFF", "AVI " +
                             Chunk("LIST", "hdrl" + Chunk("avih", Number(kMicroseconds)) +
                                               Chunk("LIST", "strl" + Chunk("strh", stream) +
                                                                 Chunk("strf", format))) +
                             Chunk("LIST", movie));
}

// Its path.
inline std::string SaveClip(const std::string& clip) {
    const std::string path = std::string(std::getenv("HOME")) + "/clip.avi";
    std::ofstream(path, std::ios::binary) << clip;
    return path;
}
