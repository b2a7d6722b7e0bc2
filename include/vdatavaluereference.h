// What stands behind typed values: their contents, a class for each type, and the factory that
// makes them. Applications need this to bind values to memory of their own, or to add types.
#pragma once

#include <mutex>

#include "vdatavalue.h"
#include "vvector.h"

#pragma GCC visibility push(default)

// The contents that values share. They lie in the object or in memory that was bound with SetData.
//
// Each operation is told the value that it serves, or null; it leaves its error code there. The
// conversions that a class doesn't define get the empty form, set nothing, and are false.
class VDataValueReference : public VReferenceObject {
public:
    // A new object of the same class, held once for the value, which must be null until then: with
    // these contents, or with the source's, converted. Null when there is no memory.
    virtual VDataValueReference* Clone(const VDataValueReference* source,
                                       VDataValue* value) const = 0;

    using VReferenceObject::Reference;
    using VReferenceObject::Unreference;
    virtual long Reference(VDataValue* value);
    virtual long Unreference(VDataValue* value);

    virtual int GetType() const = 0;
    // Gives the value contents of another type; others that share these keep them.
    virtual bool SetType(int type, VDataValue* value);
    // The type to compare with.
    virtual int GetPromotedType() const;

    virtual int GetSize() const = 0;
    virtual bool SetSize(int size);
    virtual int GetLength() const { return GetSize(); }
    virtual bool SetLength(int length) { return SetSize(length); }

    // Binds the contents to memory of the caller's, or, with null, back to the object's own. With
    // `copy` the value moves along. Where the type has no fixed size, SetSize tells that of the
    // memory; the contents never go beyond it.
    virtual void* GetData() const = 0;
    virtual bool SetData(void* data, bool copy);
    // Makes bound memory the object's own, which then frees it with delete[].
    virtual bool AcquireDataResponsibility() { return false; }

    // Makes the contents 0 or empty.
    virtual bool Clear() = 0;

    // Gives every other value that shares these contents a copy of its own.
    virtual bool DetachReferences(VDataValue* keep);

    // Values without a common type are neither equal nor less, and so greater.
    virtual bool operator==(const VDataValueReference& other) const;
    virtual bool operator<(const VDataValueReference& other) const;
    virtual bool operator<=(const VDataValueReference& other) const;
    bool operator>(const VDataValueReference& other) const { return !(*this <= other); }
    bool operator>=(const VDataValueReference& other) const { return !(*this < other); }

    virtual bool GetDATE(DATE_STRUCT& result, VDataValue* value) const;
    virtual bool SetDATE(const DATE_STRUCT& date, VDataValue* value);
    virtual bool GetTIME(TIME_STRUCT& result, VDataValue* value) const;
    virtual bool SetTIME(const TIME_STRUCT& time, VDataValue* value);
    virtual bool GetTIMESTAMP(TIMESTAMP_STRUCT& result, VDataValue* value) const;
    virtual bool SetTIMESTAMP(const TIMESTAMP_STRUCT& time, VDataValue* value);
    virtual bool GetCHAR(VString& result, VDataValue* value) const;
    virtual bool SetCHAR(const VString& text, VDataValue* value);
    virtual bool GetSSHORT(short& result, VDataValue* value) const;
    virtual bool SetSSHORT(short number, VDataValue* value);
    virtual bool GetUSHORT(unsigned short& result, VDataValue* value) const;
    virtual bool SetUSHORT(unsigned short number, VDataValue* value);
    virtual bool GetSLONG(long& result, VDataValue* value) const;
    virtual bool SetSLONG(long number, VDataValue* value);
    virtual bool GetULONG(unsigned long& result, VDataValue* value) const;
    virtual bool SetULONG(unsigned long number, VDataValue* value);
    virtual bool GetFLOAT(float& result, VDataValue* value) const;
    virtual bool SetFLOAT(float number, VDataValue* value);
    virtual bool GetDOUBLE(double& result, VDataValue* value) const;
    virtual bool SetDOUBLE(double number, VDataValue* value);
    virtual bool GetBIT(unsigned char& result, VDataValue* value) const;
    virtual bool SetBIT(unsigned char number, VDataValue* value);
    virtual bool GetSTINYINT(signed char& result, VDataValue* value) const;
    virtual bool SetSTINYINT(signed char number, VDataValue* value);
    virtual bool GetUTINYINT(unsigned char& result, VDataValue* value) const;
    virtual bool SetUTINYINT(unsigned char number, VDataValue* value);
    virtual bool GetBINARY(VBuffer& result, VDataValue* value) const;
    virtual bool SetBINARY(const VBuffer& bytes, VDataValue* value);
    virtual bool GetBOOKMARK(unsigned long& result, VDataValue* value) const;
    virtual bool SetBOOKMARK(unsigned long number, VDataValue* value);

    // Converts the other's contents into these.
    virtual bool CopyInto(const VDataValueReference& other) = 0;

    int GetColumnType() const { return fColumnType; }
    void SetColumnType(int type) { fColumnType = type; }

protected:
    // Leaves an error code with the value and answers whether it means success.
    static bool Report(VDataValue* value, unsigned long error) {
        if (value)
            value->SetErrorCode(error);
        return error == VDataValue::NoError;
    }

    // What Clone does, for a class that can be made without arguments.
    template <class Class>
    static VDataValueReference* CloneAs(const VDataValueReference& self,
                                        const VDataValueReference* source, VDataValue* value) {
        auto* made = new Class;
        if (!made)
            return nullptr;
        made->Reference(value);
        made->CopyInto(source ? *source : self);
        made->SetColumnType(self.GetColumnType());
        return made;
    }

private:
    bool IsLinked(const VDataValue& value) const;

    vllist_header fHolds;  // the values that hold these contents
    int fColumnType = 0;
};

// Makes the contents of values by cloning the first prototype of their type.
class VDVFactory : public VObject {
public:
    // The first factory serves the process until it is destroyed. The library makes one.
    VDVFactory();
    ~VDVFactory() override;

    static VDVFactory* GetFactoryObject();

    // New contents of a type, held once for the value, empty or converted from others; null for an
    // unknown type.
    static VDataValueReference* Allocate(int type, const VDataValueReference* source = nullptr,
                                         VDataValue* value = nullptr);

    // Adds a prototype, which then belongs to the factory. To take the place of the library's own
    // class for a type, insert one before it into the list.
    static bool AddPrototype(VDataValueReference* prototype);
    static VVector<VDataValueReference>* GetPrototypeList();

    // Adds the library's prototypes, once.
    void Init();

private:
    VVector<VDataValueReference> fPrototypes{true};
    std::once_flag fInitialised;
};

#pragma GCC visibility pop
