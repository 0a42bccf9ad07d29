#pragma once
// The version that a Hub's executable carries as an ELF note. It survives strip, and is read without running the file.

#include "platform/files.hpp"

namespace hub {

/// From this program's own note, so that it never disagrees with what an update finds in the file.
std::string_view running_program_version();

/// Nothing for a file without the note. The text is not checked.
Result<std::optional<std::string>> read_program_version(const FileReader& program);

}  // namespace hub
