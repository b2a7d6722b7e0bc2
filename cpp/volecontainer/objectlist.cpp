#include "volecontainer/objectlist.h"

static std::u16string AddNumber(std::u16string name, unsigned int number) {
    for (const char digit : std::to_string(number))
        name += static_cast<char16_t>(digit);
    return name;
}

std::u16string GetObjectStorageName(unsigned int number) {
    return AddNumber(u"VOle_Doc_Object_", number);
}

std::u16string GetProgIDStreamName(unsigned int number) {
    return u"PROGID" + GetObjectStorageName(number);
}
