#pragma once
// The place beside a Community folder for what must leave it and may not be deleted. A Community folder that is the
// root of a disk has it inside, where the simulator finds no packages.

#include <string_view>

#include "platform/files.hpp"

namespace hub {

/// Moves a folder of the Community folder there, whole, and answers where it lies now. After a failure it lies where it
/// was.
Result<fs::path> move_folder_to_quarantine(const fs::path& community_folder, std::string_view name);

}  // namespace hub
