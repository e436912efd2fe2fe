#pragma once

#include "app/commands/CommandTable.h"
#include "app/commands/ImportFormats.h"

// The tables that startup/ hands over to the look-ups in app/commands.
const std::vector<CommandRow>& commandTable();
const std::vector<ImportFormat>& importTable();
const std::vector<ExportFormat>& exportTable();
