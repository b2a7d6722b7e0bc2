#pragma once

#include <span>

#include "vdatavalue/memory.h"
#include "vdatavaluereference.h"

// Whether the ANSI code page has all characters of a text.
bool VDVFitsCodePage(const VString& text);

// Text in the ANSI code page, ended by a NUL. Short texts need no memory besides the object.
class VDVCharRef : public VDataValueReference {
public:
    int GetType() const override { return VDataType::CHAR; }
    // The type of the number that the text reads as, if it does.
    int GetPromotedType() const override;

    int GetSize() const override;
    bool SetSize(int size) override;
    int GetLength() const override;
    bool SetLength(int length) override;
    void* GetData() const override { return GetText(); }
    bool SetData(void* data, bool copy) override;
    bool AcquireDataResponsibility() override { return fMemory.Acquire(); }
    bool Clear() override;
    VDataValueReference* Clone(const VDataValueReference* source, VDataValue* value) const override;
    bool CopyInto(const VDataValueReference& other) override;

    // Gives back every text as it was set, also one that the code page can't hold.
    bool GetCHAR(VString& result, VDataValue* value) const override;
    // A text that is too long for the memory that the value is bound to is cut.
    bool SetCHAR(const VString& text, VDataValue* value) override;
    bool GetSSHORT(short& result, VDataValue* value) const override;
    bool SetSSHORT(short number, VDataValue* value) override;
    bool GetUSHORT(unsigned short& result, VDataValue* value) const override;
    bool SetUSHORT(unsigned short number, VDataValue* value) override;
    bool GetSLONG(long& result, VDataValue* value) const override;
    bool SetSLONG(long number, VDataValue* value) override;
    bool GetULONG(unsigned long& result, VDataValue* value) const override;
    bool SetULONG(unsigned long number, VDataValue* value) override;
    bool GetFLOAT(float& result, VDataValue* value) const override;
    bool SetFLOAT(float number, VDataValue* value) override;
    bool GetDOUBLE(double& result, VDataValue* value) const override;
    bool SetDOUBLE(double number, VDataValue* value) override;
    bool GetSTINYINT(signed char& result, VDataValue* value) const override;
    bool SetSTINYINT(signed char number, VDataValue* value) override;
    bool GetUTINYINT(unsigned char& result, VDataValue* value) const override;
    bool SetUTINYINT(unsigned char number, VDataValue* value) override;
    // The bytes with the terminator.
    bool GetBINARY(VBuffer& result, VDataValue* value) const override;
    bool SetBINARY(const VBuffer& bytes, VDataValue* value) override;
    bool GetDATE(DATE_STRUCT& result, VDataValue* value) const override;
    bool SetDATE(const DATE_STRUCT& date, VDataValue* value) override;
    bool GetTIME(TIME_STRUCT& result, VDataValue* value) const override;
    bool SetTIME(const TIME_STRUCT& time, VDataValue* value) override;
    bool GetTIMESTAMP(TIMESTAMP_STRUCT& result, VDataValue* value) const override;
    bool SetTIMESTAMP(const TIMESTAMP_STRUCT& time, VDataValue* value) override;

private:
    static constexpr int kInlineSize = 128;

    char* GetText() const { return fMemory.GetData() ? fMemory.GetData() : fInline; }
    bool Store(const char* text, unsigned long length);
    template <class Number>
    bool SetNumber(Number number, VDataValue* value);
    template <class Result>
    bool GetInRange(Result& result, VDataValue* value) const;
    template <class Time>
    bool GetAsTime(Time& result, VDataValue* value) const;
    template <class Time>
    bool SetAsText(const Time& time, VDataValue* value);

    VDVMemory fMemory;  // of a long or a bound text
    VString fOriginal;  // what was set, when the code page lacks some of it
    mutable char fInline[kInlineSize] = "";
};

// Whether a control can have the text as it stands in its database: the ANSI code page has all of
// its characters, and drivers have put no mark in the place of others.
bool VDVIsWhole(const VString& text);
// Puts that mark in the place of characters with the code 0, behind which a text would end.
void VDVMarkZeros(std::span<char> text);
