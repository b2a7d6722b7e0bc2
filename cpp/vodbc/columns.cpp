// The columns of a query's result, and the memory that they are bound to.

#include <algorithm>

#include "sqlext.h"
#include "vodbc/columninfo.h"
#include "vodbc/query.h"
#include "vsql.h"

bool VODBCQuery::PrepareForFetch(bool autoBind) const {
    auto& self = const_cast<VODBCQuery&>(*this);
    if (!IsOpen())
        return false;
    if (!self.DescribeColumns())
        return false;
    if (fState & TellsTargets) {
        // A lookup that reads its items at once is no reason to load those that aren't open yet.
        self.fState &= ~(TellsTargets | LoadsTargets);
        VQueryOpenEventData data;
        data.Flag = fSameColumns;
        CallEvent(QueryOpenEvent, &data);
        GetFacade().DataOpen(fSameColumns);
        if (!IsOpen())
            return false;
        self.fState |= LoadsTargets | BindsColumns;
    }
    if (autoBind)
        self.NoteRollbacks();
    if (autoBind && fState & BindsColumns) {
        self.fState &= ~BindsColumns;
        self.AutoBind();
    }
    return true;
}

bool VODBCQuery::DescribeColumns() {
    if (!(fState & DescribesColumns))
        return true;
    ForgetColumns();
    SWORD count = 0;
    if (!fStatement || !Call(fDriver->SQLNumResultCols, fStatement, &count) || count <= 0)
        return false;
    for (short i = 0; i <= count; ++i) {
        auto* info = i ? new VODBCQueryColumnInfo(&GetFacade(), *fDriver, fStatement, i)
                       : new VODBCQueryColumnInfo(&GetFacade());
        if (!info) {
            ForgetColumns();
            return false;
        }
        fColumns.emplace_back().Create(info, true);
        fColumnInfo.push_back(info);
    }
    fState &= ~DescribesColumns;
    return true;
}

void VODBCQuery::ForgetColumns() {
    if (!fColumnInfo.empty() && fStatement)
        fDriver->SQLFreeStmt(fStatement, SQL_UNBIND);
    for (VODBCQueryColumnInfo* info : fColumnInfo)
        info->Forget();
    fColumnInfo.clear();
    fColumns.clear();
}

short VODBCQuery::GetColumnCount() const {
    Operation operation(this);
    const bool isKnown = IsOpen()
                             ? PrepareForFetch(false)
                             : GetPrepared() && const_cast<VODBCQuery*>(this)->DescribeColumns();
    return isKnown ? static_cast<short>(fColumns.size() - 1) : 0;
}

const VDataColumn& VODBCQuery::GetColumn(short index) const {
    const short count = GetColumnCount();
    return count && index >= 0 && index <= count ? fColumns[index] : VDataColumn::GetNullColumn();
}

const VDataColumn& VODBCQuery::GetColumn(const VString& name) const {
    return GetColumn(GetColumnIndex(name));
}

static VString Qualified(const VString& name, const VString& qualifier,
                         const VODBCTransaction& connection) {
    const VString separator = connection.GetQualifierSeparator();
    const VString between = separator.GetEmpty() ? "." : separator;
    return connection.GetQualifierLocation() == VTQualifierLocation::Start
               ? qualifier + between + name
               : name + between + qualifier;
}

// Whether a name means the column by its table, as far as it tells the owner and the qualifier.
static bool IsQualifiedName(const VString& name, const VDataColumn& column,
                            const VODBCTransaction& connection) {
    const VString table = column.GetTable();
    if (table.GetEmpty())
        return false;
    const VString inTable = table + "." + column.GetName();
    const bool hasOwner =
        connection.GetFileUsage() == VTFileUsage::None && !column.GetOwner().GetEmpty();
    const VString owned = hasOwner ? column.GetOwner() + "." + inTable : inTable;
    const VString qualified = Qualified(owned, column.GetQualifier(), connection);
    for (const VString& candidate : {inTable, owned, qualified})
        if (VString::Compare(name, candidate, false) == 0)
            return true;
    return false;
}

short VODBCQuery::GetColumnIndex(const VString& name) const {
    Operation operation(this);
    // By its name alone, as programs ask in every row, or by its number.
    const short count = GetColumnCount();
    for (short i = 1; i <= count; ++i)
        if (VString::Compare(fColumns[i].GetName(), name, false) == 0)
            return i;
    if (const short index = VDataSource::GetColumnIndex(name); index >= 0)
        return count ? index : -1;
    for (short i = 1; i <= count; ++i)
        if (IsQualifiedName(name, fColumns[i], *fODBCTransaction))
            return i;
    return -1;
}

// The text of the query may be another one than has run, and have "from" in other places, too: the
// driver knows best.
VString VODBCQuery::GetTableText() const {
    for (const VDataColumn& column : fColumns) {
        if (column.GetReadOnly() || column.GetTable().GetEmpty())
            continue;
        const VString table = VSQLQuoteName(column.GetTable());
        const VString owned =
            column.GetOwner().GetEmpty() ? table : VSQLQuoteName(column.GetOwner()) + "." + table;
        return column.GetQualifier().GetEmpty()
                   ? owned
                   : Qualified(owned, VSQLQuoteName(column.GetQualifier()), *fODBCTransaction);
    }
    return GetTableNameFromStatement();
}

// --- Binding ---

VODBCQueryColumnInfo* VODBCQuery::FindColumn(short index) const {
    const bool isThere = index >= 0 && size_t(index) < fColumnInfo.size();
    return isThere && (index || fUseBookmarks) ? fColumnInfo[index] : nullptr;
}

// What the memory must hold is about to change; false when it is somebody else's concern.
bool VODBCQuery::ReleaseMemory() {
    for (const VODBCQueryColumnInfo* column : fColumnInfo)
        if (column->isBoundToRead)
            UnbindColumn(column->GetIndex());
    return std::ranges::none_of(fColumnInfo, &VODBCQueryColumnInfo::GetBound);
}

bool VODBCQuery::BindColumn(short column, int valueType, void* buffer, int32_t size,
                            int32_t* lengths) {
    Operation operation(this);
    VODBCQueryColumnInfo* info = PrepareForFetch(false) ? FindColumn(column) : nullptr;
    return info && Bind(*info, valueType, buffer, size, lengths);
}

bool VODBCQuery::Bind(VODBCQueryColumnInfo& column, int valueType, void* buffer, int32_t size,
                      int32_t* lengths) {
    if (column.GetBound())
        UnbindColumn(column.GetIndex());
    if (!column.Bind(valueType, fRowsetSize, size, buffer, lengths,
                     {fBindLimit, fLongColumnBindSize}))
        return false;
    column.fetchesBefore = fFetches;
    return Check(BindToDriver(column), fDriver->SQLBindCol.GetNumber());
}

short VODBCQuery::BindToDriver(const VODBCQueryColumnInfo& column) {
    return fDriver->SQLBindCol(fStatement, UWORD(column.GetIndex()), SWORD(column.GetValueType()),
                               column.GetBuffer(), column.GetSize(), column.GetLengths());
}

bool VODBCQuery::UnbindColumn(short column) {
    Operation operation(this);
    if (!fStatement)
        return false;
    const bool isDone = column < 0 ? Call(fDriver->SQLFreeStmt, fStatement, SQL_UNBIND)
                                   : Call(fDriver->SQLBindCol, fStatement, UWORD(column),
                                          SQL_C_DEFAULT, nullptr, 0, nullptr);
    if (isDone)
        for (VODBCQueryColumnInfo* info : fColumnInfo)
            if (column < 0 || info->GetIndex() == column)
                info->Unbind();
    std::erase_if(fEdit->newValues, [this](const auto& entry) {
        return !entry.second && !fColumnInfo[entry.first]->GetBound();
    });
    return isDone;
}

bool VODBCQuery::QueryColumnBinding(short column, int* valueType, void** buffer, int32_t* size,
                                    int32_t** lengths) {
    Operation operation(this);
    const VODBCQueryColumnInfo* info = PrepareForFetch(false) ? FindColumn(column) : nullptr;
    if (!info || !info->GetBound() || info->isBoundToRead)
        return false;
    if (valueType)
        *valueType = info->GetValueType();
    if (buffer)
        *buffer = info->GetBuffer();
    if (size)
        *size = info->GetSize();
    if (lengths)
        *lengths = info->GetLengths();
    return true;
}

bool VODBCQuery::FlushUnboundValues() {
    Operation operation(this);
    for (VODBCQueryColumnInfo* info : fColumnInfo)
        info->LeaveRow();
    fPositionedIndex = -1;  // so that they can be read again
    return true;
}

// A value that was asked for in one row will be wanted in the next ones, too, and a bound one comes
// several times as fast. One that was cut gets more memory.
void VODBCQuery::BindReadColumns() {
    for (VODBCQueryColumnInfo* column : fColumnInfo) {
        if (!column->isRead || column->IsLong())
            continue;
        int32_t size = 0;
        if (column->GetBound()) {
            if (!column->isBoundToRead || !column->IsCut(fRows->index))
                continue;
            size = static_cast<int32_t>(
                std::min<uint64_t>(2 * column->readValue.GetLength(), kLongestPiece));
            if (size <= column->GetSize())
                continue;
        }
        column->isBoundToRead = Bind(*column, VDataType::Default, nullptr, size, nullptr);
    }
}

// Binds what the targets need and, as the policy has it, what stands between that or all: drivers
// may read unbound columns only behind the bound ones.
void VODBCQuery::AutoBind() {
    auto bind = [this](short column, int valueType) {
        const VODBCQueryColumnInfo* info = FindColumn(column);
        if (info && !info->GetBound())
            BindColumn(column, valueType, nullptr, 0, nullptr);
    };
    for (vllist_node* node = GetFacade().GetBindListHeader().head; node; node = node->next) {
        auto* entry = static_cast<VBindEntry*>(node);
        bind(entry->column,
             fUseDefaultBindTypes || entry->column == 0 ? VDataType::Default : entry->valueType);
    }
    if (fBindPolicy == VQueryBindPolicy::None)
        return;
    size_t end = fColumnInfo.size();
    if (fBindPolicy == VQueryBindPolicy::UpToLast)
        while (end > 1 && !fColumnInfo[end - 1]->GetBound())
            --end;
    for (size_t i = 1; i < end; ++i)
        bind(static_cast<short>(i), VDataType::Default);
}
