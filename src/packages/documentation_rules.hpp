#pragma once
// What a manual or another document of an add-on may be: rules that the signed package and the installed folder share.

#include <cstdint>
#include <string_view>

namespace hub {

inline constexpr std::size_t max_documents = 64;
inline constexpr std::uint64_t max_document_bytes = 52428800;        // 50 MiB
inline constexpr std::uint64_t max_documentation_bytes = 262144000;  // 250 MiB

bool is_documentation_id(std::string_view text);
bool is_documentation_role(std::string_view text);
bool is_documentation_title(std::string_view text);

/// Nothing that the system would run when it is opened, by the last extension of its name.
bool is_passive_documentation_path(std::string_view path);
/// Both have the same extension, or both none.
bool documentation_extension_check(std::string_view a, std::string_view b);

/// The Zone.Identifier to mark a document with: 3 (Internet), or 4 when its present mark is stricter or unreadable.
int documentation_zone_id(std::string_view present_mark);

/// Whether a file has the PNG signature and ends with an IEND chunk.
inline constexpr std::size_t png_head_bytes = 33, png_tail_bytes = 12;
bool is_png_frame(std::string_view head, std::string_view tail);

}  // namespace hub
