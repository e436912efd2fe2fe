#include "core/Permission.h"

#include <utility>

static std::atomic<int> stopCount{0};
static thread_local std::shared_ptr<Permission> ofThread;

Permission::Permission() : stops (stopCount.load()) {}

Permission Permission::Current()
{
    return ofThread != nullptr ? *ofThread : Permission();
}

std::shared_ptr<Permission> Permission::Share()
{
    return ofThread != nullptr ? ofThread : std::make_shared<Permission>();
}

bool Permission::Holds() const
{
    return stops == stopCount.load();
}

void Permission::Stop()
{
    const int before = stopCount++;
    if (ofThread != nullptr && ofThread->stops == before)
        ofThread->stops = before + 1;
}

Permission::Scope::Scope (std::shared_ptr<Permission> shared) : previous (std::exchange (ofThread, std::move (shared))) {}

Permission::Scope::Scope (const Permission& permission) : Scope (std::make_shared<Permission> (permission)) {}

Permission::Scope::Scope() : Scope (std::shared_ptr<Permission>()) {}

Permission::Scope::~Scope()
{
    ofThread = std::move (previous);
}
