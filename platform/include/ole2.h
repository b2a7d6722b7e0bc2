// Joins the headers of components and automation.
#pragma once

#include "databind.h"
#include "objbase.h"
#include "objidl.h"
#include "oleauto.h"
#include "olectl.h"
#include "oleidl.h"
