#pragma once

#include "vdatavaluereference.h"

// A date, a time or both, in the object or in bound memory. Each takes from the others the part
// that it has, and leaves alone what they don't have.
template <int Type, class Time>
class VDVTimeBaseRef : public VDataValueReference {
public:
    int GetType() const override { return Type; }
    int GetSize() const override { return sizeof(Time); }
    void* GetData() const override { return fData; }
    bool SetData(void* data, bool copy) override;
    bool Clear() override;
    VDataValueReference* Clone(const VDataValueReference* source, VDataValue* value) const override;
    bool CopyInto(const VDataValueReference& other) override;

    // Compare with whatever has or reads as the same part.
    bool operator==(const VDataValueReference& other) const override;
    bool operator<(const VDataValueReference& other) const override;
    bool operator<=(const VDataValueReference& other) const override;

    bool GetCHAR(VString& result, VDataValue* value) const override;
    bool SetCHAR(const VString& text, VDataValue* value) override;
    bool GetDATE(DATE_STRUCT& result, VDataValue* value) const override;
    bool SetDATE(const DATE_STRUCT& date, VDataValue* value) override;
    bool GetTIME(TIME_STRUCT& result, VDataValue* value) const override;
    bool SetTIME(const TIME_STRUCT& time, VDataValue* value) override;
    bool GetTIMESTAMP(TIMESTAMP_STRUCT& result, VDataValue* value) const override;
    bool SetTIMESTAMP(const TIMESTAMP_STRUCT& time, VDataValue* value) override;

private:
    static bool Read(const VDataValueReference& other, Time& time);
    template <class Compare>
    bool CompareWith(const VDataValueReference& other, Compare compare) const;

    Time fOwn = {};
    Time* fData = &fOwn;
};

using VDVDateRef = VDVTimeBaseRef<VDataType::DATE, DATE_STRUCT>;
using VDVTimeRef = VDVTimeBaseRef<VDataType::TIME, TIME_STRUCT>;
using VDVTimeStampRef = VDVTimeBaseRef<VDataType::TIMESTAMP, TIMESTAMP_STRUCT>;
