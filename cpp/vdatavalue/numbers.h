#pragma once

#include <concepts>

#include "vdatavaluereference.h"

// A number of a fixed type, in the object or in bound memory.
//
// Whole numbers that don't fit are cut to the low bits of the narrower type, and 4 is reported.
// Getting one then is false, but setting one is true.
template <int Type, class Number>
class VDVNumberRef : public VDataValueReference {
public:
    int GetType() const override { return Type; }
    int GetSize() const override { return sizeof(Number); }
    void* GetData() const override { return fData; }
    bool SetData(void* data, bool copy) override;
    bool Clear() override;
    VDataValueReference* Clone(const VDataValueReference* source, VDataValue* value) const override;
    bool CopyInto(const VDataValueReference& other) override;

    bool GetCHAR(VString& result, VDataValue* value) const override;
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

private:
    // The same with the exact type that the name of the operation stands for.
    template <class Exact, class Result>
    bool Get(Result& result, VDataValue* value) const;
    template <class Given>
    bool Set(Given number, VDataValue* value);

    Number fOwn = 0;
    Number* fData = &fOwn;
};

using VDVSShortRef = VDVNumberRef<VDataType::SSHORT, int16_t>;
using VDVUShortRef = VDVNumberRef<VDataType::USHORT, uint16_t>;
using VDVSLongRef = VDVNumberRef<VDataType::SLONG, int32_t>;
using VDVULongRef = VDVNumberRef<VDataType::ULONG, uint32_t>;
using VDVSTinyIntRef = VDVNumberRef<VDataType::STINYINT, int8_t>;
using VDVUTinyIntRef = VDVNumberRef<VDataType::UTINYINT, uint8_t>;
using VDVBitRef = VDVNumberRef<VDataType::BIT, uint8_t>;
using VDVFloatRef = VDVNumberRef<VDataType::FLOAT, float>;
using VDVDoubleRef = VDVNumberRef<VDataType::DOUBLE, double>;
