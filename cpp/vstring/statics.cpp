#include "vapplication/startorder.h"
#include "vstring.h"
#include "vstring/characters.h"
#include "winnls.h"

bool isAnsiUtf8;
bool VString::_osIsMultiByte;
bool VString::_osIsUnicode;

const char* const VString::_EmptyCString = "";
const char* const VString::_EmptyAnsiCString = "";
const char16_t* const VString::_EmptyUnicodeCString = u"";
const char* const VString::_NotYetLoaded = "(Not yet loaded)";

namespace {

struct CodePageFlag {
    CodePageFlag() {
        isAnsiUtf8 = ::GetACP() == CP_UTF8;
        CPINFO info;
        VString::_osIsMultiByte = ::GetCPInfo(CP_ACP, &info) && info.MaxCharSize > 1;
    }
};

[[gnu::init_priority(kStringStart)]] CodePageFlag codePageFlag;

}  // namespace

[[gnu::init_priority(kStringStart)]] VString VString::_NullString;
[[gnu::init_priority(kStringStart)]] VString VString::_EmptyString("");
