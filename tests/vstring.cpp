#include "vstring.h"

#include <gtest/gtest.h>
#include <random>
#include <vector>

#include "on-system.h"

namespace {

// Puts a VString through random edits and does the same to a list of character codes.
class Editor {
public:
    Editor(std::vector<char16_t> alphabet, unsigned int seed)
        : fAlphabet(alphabet), fRandom(seed) {}

    void Run(int edits) {
        for (int i = 0; i < edits && !testing::Test::HasFailure(); ++i) {
            const Codes before = fModel;
            VString copy = fText;
            const int edit = Random(12);
            Edit(edit);
            SCOPED_TRACE("edit " + std::to_string(i) + " of kind " + std::to_string(edit));
            Check(fText, fModel);
            Check(copy, before);
            if (Random(4) == 0)
                fText = copy, fModel = before;
        }
    }

private:
    using Codes = std::vector<char16_t>;

    static std::string Bytes(const Codes& codes) {
        std::string bytes;
        for (char16_t code : codes) {
            if (code > 0xFF)
                bytes += static_cast<char>(code >> 8);
            bytes += static_cast<char>(code);
        }
        return bytes;
    }

    int Random(int count) { return static_cast<int>(fRandom() % count); }
    char16_t RandomCode() { return fAlphabet[Random(static_cast<int>(fAlphabet.size()))]; }
    Codes RandomCodes(int most) {
        Codes codes(Random(most + 1));
        for (char16_t& code : codes)
            code = RandomCode();
        return codes;
    }

    void Append(const Codes& codes) { fModel.insert(fModel.end(), codes.begin(), codes.end()); }

    void Edit(int kind) {
        const int length = static_cast<int>(fModel.size());
        const int place = Random(length + 2);
        const int end = std::min(place, length);
        switch (kind) {
        case 0: {
            const Codes codes = RandomCodes(40);
            fText += Bytes(codes).c_str();
            return Append(codes);
        }
        case 1: {
            const Codes codes = RandomCodes(5);
            fText += VString(VString(Bytes(codes).c_str()).GetUnicodeText());
            return Append(codes);
        }
        case 2: {
            const char16_t code = RandomCode();
            fText += code;
            return fModel.push_back(code);
        }
        case 3:
            if (length > 200)
                return;
            fText += Random(2) ? fText : VString(fText.GetAnsiText());
            return Append(Codes(fModel));
        case 4: {
            const char16_t code = RandomCode();
            EXPECT_EQ(fText.SetCharacter(place, code), place < length);
            if (place < length)
                fModel[place] = code;
            return;
        }
        case 5:
            EXPECT_EQ(fText.Chop(place), length > 0);
            fModel.erase(fModel.begin(), fModel.begin() + end);
            return;
        case 6:
            EXPECT_EQ(fText.Chop(-place), length > 0 && place <= length);
            if (place <= length)
                fModel.resize(length - place);
            return;
        case 7: EXPECT_TRUE(fText.Truncate(place)); return fModel.resize(end);
        case 8:
            fText = fText.Substring(place, 30) + fText.Left(place);
            std::rotate(fModel.begin(), fModel.begin() + end, fModel.end());
            if (length - end > 30)
                fModel.erase(fModel.begin() + 30, fModel.begin() + (length - end));
            return;
        case 9: {
            fText.Trim();
            while (!fModel.empty() && fModel.back() == ' ')
                fModel.pop_back();
            while (!fModel.empty() && fModel.front() == ' ')
                fModel.erase(fModel.begin());
            return;
        }
        case 10: {
            const Codes codes = RandomCodes(80);
            std::strcpy(fText.Lock(Bytes(codes).size()), Bytes(codes).c_str());
            EXPECT_TRUE(fText.Unlock());
            fModel = codes;
            return;
        }
        case 11: EXPECT_TRUE(fText.SetType(VStringType::Unicode)); return;
        }
    }

    void Check(const VString& text, const Codes& model) {
        ASSERT_EQ(text.GetAnsiText(), Bytes(model));
        EXPECT_EQ(text.GetLength(), model.size());
        EXPECT_EQ(text.GetAnsiSize(), Bytes(model).size());
        if (Random(2)) {
            EXPECT_EQ(VString(text.GetUnicodeText()), text);
        }
        if (Random(2)) {
            for (int i = Random(3); i <= static_cast<int>(model.size()); i += 1 + Random(3))
                EXPECT_EQ(text[i], i < static_cast<int>(model.size()) ? model[i] : 0);
        }
        const char16_t code = RandomCode();
        auto found = std::find(model.begin(), model.end(), code);
        EXPECT_EQ(text.Position(code),
                  found == model.end() ? VString::kNotFound : found - model.begin());
    }

    const Codes fAlphabet;
    std::minstd_rand fRandom;
    VString fText;
    Codes fModel;
};

TEST(VString, AgreesWithAModelThroughRandomEdits) {
    Editor({'a', 'b', 'Z', ' ', 0xE9, 0x80}, 1).Run(20000);
}

TEST(VString, AgreesWithAModelOnDoubleByteCodePage) {
    ON_SYSTEM({.codePage = 932});
    Editor({'a', 'A', ' ', 0xB1, 0x82A0, 0x8341}, 2).Run(20000);
}

}  // namespace
