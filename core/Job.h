#pragma once

#include <functional>

namespace Kestrovan
{

/** Gets the part that is done; false stops the work. Several threads may report. */
using Progress = std::function<bool (double)>;

/** Returns false when it was stopped. */
using Job = std::function<bool (const Progress&)>;

/**
    Runs a job on a thread of its own and waits for it, calling `progress` on the calling thread. When `progress` gives false,
    this returns at once and the job may go on for a while: so it must own everything that it uses. What the job throws, this
    throws.
*/
bool runJob (Job job, const Progress& progress);

/**
    Calls the function for each number below the count, on a few threads at the same time, and waits for all. Once it returns
    false no further call begins, and this returns false. What it throws, this throws.
*/
bool runParts (size_t count, const std::function<bool (size_t)>& part);

} // namespace Kestrovan
