#pragma once
// What stands in the Community folders, read in one go, so that everything that is decided about the installed add-ons
// goes by the same picture. Only install manifests are read, never the files that they list.

#include <map>
#include <set>

#include "platform/files.hpp"
#include "registry/records.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

/// A package of the Hub, at the place where it stands or was recorded.
struct PackageFolder {
  enum Kind {
    gone,
    away,        // may return: its disk is absent, or an operation has moved it aside
    unreadable,  // can't be looked at, or lies where no simulator looks: what is known of it stays
    untrusted,   // stands there, but not as the Hub has left it
    managed
  } kind = gone;
  std::string name;
  NativeRegistryEntry entry;        // of a managed one, as its manifest says; "incomplete" without its whole bundle
  std::vector<std::string> bundle;  // all packages that belong together, in lower case; empty without a sound list
};

/// The path of the Community folder and the package's name, both in lower case.
using PackagePlace = std::pair<std::string, std::string>;
PackagePlace place_of(const NativeRegistryEntry& entry);

using PackageFolders = std::map<PackagePlace, PackageFolder>;

/// All packages in today's folders, and all recorded ones. What is missing from an `unfinished` folder may return.
PackageFolders look_at_package_folders(const std::vector<NativeRegistryEntry>& recorded,
                                       const std::vector<CommunityTarget>& targets,
                                       const std::set<fs::path>& unfinished = {});

}  // namespace hub
