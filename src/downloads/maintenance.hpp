#pragma once
// The periodic upkeep of the package cache, the installer cache and the signed update cache. It reports nothing: what
// fails is tried again an hour later.

namespace hub {

/// One pass. Does nothing while an update of the Hub is starting, and creates no folder.
void run_cache_maintenance();

/// A pass now and after every hour, for the life of the process.
[[noreturn]] void cache_maintenance_loop();

}  // namespace hub
