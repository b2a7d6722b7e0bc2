#include <cstdio>

#include "vobject.h"

int main() {
    VReferenceObject object;
    std::printf("%s %lx\n", object.GetClassName(), object.GetClassID());
}
