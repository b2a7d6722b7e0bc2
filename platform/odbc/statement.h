#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "odbc/bindings.h"
#include "odbc/connection.h"
#include "odbc/cursor.h"
#include "odbc/inputs.h"
#include "odbc/options.h"
#include "odbc/pieces.h"

namespace platform::odbc {

class Statement : public Object {
public:
    static constexpr Kind kKind = Kind::OdbcStatement;

    Statement(const Ref<Connection>& connection, const StatementOptions& options);

    std::mutex& GetMutex() { return fConnection->GetMutex(); }
    Diagnostics& GetDiagnostics() { return fDiagnostics; }
    Connection& GetConnection() { return *fConnection; }
    // False when the statement was dropped while the call waited.
    bool BeginCall();
    // Stops the call under way on another thread, or what the statement waits for.
    void Cancel() {
        fIsCancelled = true;
        fConnection->Interrupt();
    }

    void SetHandle(HANDLE handle);
    // Frees all that it holds, and its handle.
    void Drop();

    // --- Running SQL ---

    // Executing at once costs a select one lock less.
    RETCODE Prepare(std::string_view sql, bool executes);
    RETCODE Execute();
    RETCODE GetRowCount(SDWORD* count);
    // Opens a result of the driver's own, with columns of these names and types.
    RETCODE OpenList(const Listing& listing, std::vector<Column> columns);
    void CloseCursor();

    // --- Parameters ---

    struct Parameter {
        SWORD type;
        SWORD sqlType;
        void* buffer = nullptr;
        SDWORD size;
        SDWORD* length = nullptr;
        bool isBound = false;
    };
    RETCODE BindParameter(UWORD number, const Parameter& parameter);
    void ResetParameters() { fParameters.clear(); }
    RETCODE GetParameterCount(SWORD* count);
    RETCODE NextInput(void** token);
    RETCODE PutInput(const void* piece, SDWORD length);

    // --- Results ---

    Bindings& GetBindings() { return fBindings; }
    const std::vector<Column>& GetColumns() const { return fColumns; }
    // Whether the result can only be read.
    bool IsStatic() const { return fCursor ? !fTable : fOptions.cursorType == SQL_CURSOR_STATIC; }
    RETCODE Fetch(UWORD direction, SDWORD offset, UDWORD* rows, UWORD* status);
    RETCODE FetchNext();
    RETCODE GetData(UWORD column, SWORD type, void* buffer, SDWORD size, SDWORD* length);
    RETCODE SetPosition(UWORD row, UWORD operation);

    // --- Options and the cursor's name ---

    RETCODE SetOption(UWORD option, uintptr_t value);
    RETCODE GetOption(UWORD option, void* value);
    const std::string& GetCursorName() const { return fCursorName; }
    RETCODE SetCursorName(const std::string& name);

    // --- What others ask for ---

    bool HasCursor(const std::string& name) const;
    // Runs an update or a delete that another statement has for the cursor's current row.
    bool ChangeCurrentRow(const SqlText& text, const Rows& parameters, Diagnostics& diagnostics);
    void BeginTransaction();
    void EndTransaction(bool wasRolledBack);

private:
    using Work = std::function<RETCODE()>;

    Statement* FindTarget(const SqlText& text);
    RETCODE RunPositioned();
    RETCODE RunChange();
    RETCODE Open();
    RETCODE OpenCursor(std::unique_ptr<Result> result);

    // Does the work, now or when the program has sent what it keeps back.
    template <class Function>
    RETCODE Start(Function work) {
        if (!fInputs.IsAwaiting())
            return work();
        fWork = work;
        return SQL_NEED_DATA;
    }

    Value GetValue(uint32_t row, size_t index) const;
    RETCODE MoveRowset(UWORD direction, SDWORD offset, uint32_t size, UDWORD* rows, UWORD* status);
    RETCODE ShowRow(uint32_t row);

    bool CanChange(Diagnostics& diagnostics);
    RETCODE NoteChange(uint32_t row, UWORD status);
    RETCODE RefreshRows(UWORD row);
    RETCODE WriteRow(UWORD row, UWORD operation);

    Ref<Connection> fConnection;
    HANDLE fHandle = nullptr;
    Diagnostics fDiagnostics;
    std::atomic<bool> fIsCancelled = false;
    StatementOptions fOptions;
    std::string fCursorName;

    std::unique_ptr<SqlText> fText;  // what is prepared
    std::unique_ptr<Command> fCommand;
    std::vector<Column> fColumns;
    SDWORD fRowCount = -1;

    std::vector<Parameter> fParameters;
    Inputs fInputs;
    Work fWork;  // to be done when the last input has come

    Bindings fBindings;
    std::unique_ptr<Cursor> fCursor;
    TableResult* fTable = nullptr;  // its result, when that can be changed
    uint32_t fCurrent = 0;          // row of the rowset
    UWORD* fStatus = nullptr;       // where the program has the status of the rowset's rows
    Pieces fPieces;
};

}  // namespace platform::odbc
