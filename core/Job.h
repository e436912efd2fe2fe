#pragma once

#include <functional>

namespace Kestrovan
{

/** Gets the part that is done; false stops the work. */
using Progress = std::function<bool (double)>;

/** Returns false when it was stopped. */
using Job = std::function<bool (const Progress&)>;

/**
    Runs a job on a thread of its own, and tells its progress on the calling one. Once that is false nobody waits for the job any
    longer, whatever a single step of it takes: all that it uses must be its own. What the job throws, this throws.
*/
bool runJob (Job job, const Progress& progress);

} // namespace Kestrovan
