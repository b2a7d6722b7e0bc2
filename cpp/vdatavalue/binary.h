#pragma once

#include "vdatavalue/memory.h"
#include "vdatavaluereference.h"

// Counted bytes. They convert to text only, as hexadecimal digits.
class VDVBinaryRef : public VDataValueReference {
public:
    int GetType() const override { return VDataType::BINARY; }
    int GetSize() const override { return fMemory.GetSize(); }
    bool SetSize(int size) override;
    int GetLength() const override { return fLength; }
    bool SetLength(int length) override;
    void* GetData() const override { return fMemory.GetData(); }
    bool SetData(void* data, bool copy) override;
    bool AcquireDataResponsibility() override { return fMemory.Acquire(); }
    bool Clear() override;
    VDataValueReference* Clone(const VDataValueReference* source, VDataValue* value) const override;
    bool CopyInto(const VDataValueReference& other) override;

    bool operator==(const VDataValueReference& other) const override;

    // An empty value has no bytes to get and answers false.
    bool GetBINARY(VBuffer& result, VDataValue* value) const override;
    // Refuses more bytes than the memory has that the value is bound to.
    bool SetBINARY(const VBuffer& bytes, VDataValue* value) override;

    // Two digits a byte, the lower one first. Although it succeeds, it leaves error code 4.
    bool GetCHAR(VString& result, VDataValue* value) const override;
    bool SetCHAR(const VString& text, VDataValue* value) override;

    // Numbers are refused with error code 4.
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
    VDVMemory fMemory;
    int fLength = 0;
};
