#include "volefont.h"

VFontDisp& VFontDisp::operator=(const VFontDisp& other) {
    if (this != &other && !Create(other.GetDispatchInterface(), true))
        Destroy();
    return *this;
}

_Font& _Font::operator=(const IDispatch* font) {
    Create(font, true);
    return *this;
}

_Font& _Font::operator=(const VVariant& font) {
    return *this = static_cast<IDispatch*>(font);
}
