#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform::odbc {

// A statement as programs write it, made ready for the database: markers are numbered, ODBC's
// braces and "for update" are gone.
struct SqlText {
    // Whether to look for "{d '1999-12-31'}" and the like.
    SqlText(std::string_view sql, bool hasBraces);
    SqlText() = default;

    std::string text;
    uint32_t parameters = 0;
    bool readsTables = false;  // and does no more

    // For "... where current of NAME", which is then gone too.
    std::string cursor;
    std::string table;  // what the statement changes, without its schema
    bool deletes = false;
};

// A select that shows rows of one table as they stand there, so that each can be found again.
struct TableSelect {
    std::string list;    // "select" and what it lists
    std::string source;  // the table, and the name that it has in the statement
    std::string alias;   // what its columns are qualified with
    bool hasPlainList;   // whether the rest means the same with another list
    std::string rest;    // conditions, order and limit; empty for the whole table
    std::string schema;  // the database and the table, as they are called there
    std::string table;

    // Called in the list or the order. If one of them combines rows, this is no such select.
    std::vector<std::string> functions;
};
std::optional<TableSelect> FindTableSelect(std::string_view sql);

// Whether a select shows only what functions return, which may change anything.
bool CallsFunctions(std::string_view sql);

// The text with markers that have no numbers, which are those of the parameters, from 1. In their
// place the list has the indexes of the parameters in the order of the markers.
std::string TakeMarkerNumbers(std::string_view sql, std::vector<size_t>& parameters);

std::string_view FirstWord(std::string_view sql);

// A name as SQL takes any name.
std::string Quoted(std::string_view name);

}  // namespace platform::odbc
