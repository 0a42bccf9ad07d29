#include "platform/program_version.hpp"

#include <elf.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "base/limits.hpp"
#include "base/settings.hpp"

namespace hub {
namespace {

struct VersionNote {
  using Text = std::array<char, 36>;  // padded with NULs
  Elf64_Nhdr header{.n_namesz = sizeof owner, .n_descsz = sizeof(Text), .n_type = NT_VERSION};
  char owner[8] = "Talvena";
  Text version{};
};

[[gnu::used, gnu::section(".note.talvena.version"), gnu::aligned(4)]] constexpr VersionNote own_note = [] {
  VersionNote note;
  std::ranges::copy(settings::version, note.version.begin());
  return note;
}();

/// Zeros beyond the end of the file.
template <class T>
Result<T> read_struct(const FileReader& file, std::uint64_t offset) {
  T value{};
  TRY(file.read_at(offset, reinterpret_cast<char*>(&value), sizeof value));
  return value;
}

std::optional<std::string> find_version(std::string_view notes) {
  const std::string_view start(reinterpret_cast<const char*>(&own_note), offsetof(VersionNote, version));
  const auto found = notes.find(start);
  if (found == notes.npos) return std::nullopt;
  const auto text = notes.substr(found + start.size(), sizeof(VersionNote::Text));
  return std::string(text.substr(0, text.find('\0')));
}

}  // namespace

std::string_view running_program_version() {
  const char* volatile text = own_note.version.data();  // volatile: the compiler must not copy the constant here
  return text;
}

Result<std::optional<std::string>> read_program_version(const FileReader& program) {
  TRY(const auto header, read_struct<Elf64_Ehdr>(program, 0));
  if (std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0) return std::nullopt;
  for (std::size_t i = 0; i < header.e_phnum; ++i) {
    TRY(const auto segment, read_struct<Elf64_Phdr>(program, header.e_phoff + i * sizeof(Elf64_Phdr)));
    if (segment.p_type != PT_NOTE || segment.p_filesz > limits::mib) continue;
    std::string notes(segment.p_filesz, '\0');
    TRY(program.read_at(segment.p_offset, notes.data(), notes.size()));
    if (auto version = find_version(notes)) return version;
  }
  return std::nullopt;
}

}  // namespace hub
