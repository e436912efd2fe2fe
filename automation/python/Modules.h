#pragma once

#include "automation/python/PythonLibrary.h"

// The tables of the modules that scripts import, each ended by an empty row.
extern PyMethodDef kestrovanFunctions[];
extern PyMethodDef gcodeFunctions[];
