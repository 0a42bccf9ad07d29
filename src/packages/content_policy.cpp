#include "packages/content_policy.hpp"

#include <algorithm>
#include <initializer_list>

#include "base/one_of.hpp"
#include "base/path_rules.hpp"
#include "catalog/signed_members.hpp"

namespace hub {
namespace {

using namespace std::string_view_literals;

constexpr std::size_t max_characters = 240, max_components = 32;
constexpr std::uint64_t total_ratio = 200;
constexpr std::uint64_t ratio_checked_from = 128 << 20;  // strict mode checks smaller entries too

constexpr auto blocked_extensions = {"js"sv,  "bat"sv, "cmd"sv, "com"sv, "cpl"sv,  "dll"sv,  "exe"sv, "hta"sv, "jar"sv,
                                     "jse"sv, "lnk"sv, "msi"sv, "msp"sv, "ps1"sv,  "reg"sv,  "scr"sv, "sys"sv, "url"sv,
                                     "vbs"sv, "vbe"sv, "wsf"sv, "wsh"sv, "psd1"sv, "psm1"sv, "wasm"sv};
constexpr auto wasm_header = "\0asm\1\0\0\0"sv;

/// What follows the last "." of the whole path, in lower case; a folder's name counts when the file's has none.
std::string extension_of(std::string_view path) {
  const auto dot = path.rfind('.');
  return dot == path.npos ? std::string() : ascii_lower(path.substr(dot + 1));
}

bool is_below(std::string_view path, std::initializer_list<std::string_view> folders) {
  for (auto slash = path.find('/'); slash != path.npos; slash = path.find('/')) {
    if (is_one_of(ascii_lower(path.substr(0, slash)), folders)) return true;
    path.remove_prefix(slash + 1);
  }
  return false;
}

bool is_script_path(std::string_view path) {
  const auto extension = extension_of(path);
  return extension == "js" || extension == "mjs" || extension == "cjs";
}

bool is_approved_html_ui_script_path(std::string_view path) {
  return is_script_path(path) && is_below(path, {"html_ui"}) && is_normalized_path(path);
}

bool is_approved_simulator_wasm_path(std::string_view path) {
  return extension_of(path) == "wasm" && is_below(path, {"modules", "panel", "wasm"}) && is_normalized_path(path);
}

bool exceeds_ratio(std::uint64_t size, std::uint64_t packed_size, std::uint64_t ratio) {
  std::uint64_t max_size;
  return size && !__builtin_mul_overflow(packed_size, ratio, &max_size) && size > max_size;
}

bool is_approved_without_execution(const Json& file) {
  const auto* allowed = file.find<bool>("executionAllowed");
  return has_text(file, "reviewDisposition", "exception-approved") && allowed && !*allowed;
}

}  // namespace

ContentPolicyMode mode_for(FileReviewClass review_class) {
  return review_class == FileReviewClass::none ? ContentPolicyMode::simulator : ContentPolicyMode::unrestricted;
}

Result<void> check_entry_limits(std::string_view path, std::uint64_t size, std::uint64_t packed_size,
                                ContentPolicyMode mode) {
  if (character_count(path) > max_characters)
    return fail("ZIP path exceeds the {} character limit: {}.", max_characters, path);
  if (std::ranges::count(path, '/') >= static_cast<std::ptrdiff_t>(max_components))
    return fail("ZIP path exceeds the {} component depth limit: {}.", max_components, path);
  if (size > max_entry_bytes)
    return fail("ZIP entry exceeds the {} byte single-file limit: {}.", max_entry_bytes, path);
  const bool strict = mode == ContentPolicyMode::strict;
  const std::uint64_t ratio = strict ? 500 : 200;
  const bool checks_ratio = strict || size >= ratio_checked_from || !packed_size;
  if (checks_ratio && exceeds_ratio(size, packed_size, ratio))
    return fail("ZIP entry exceeds the {}:1 compression ratio limit: {}.", ratio, path);
  return {};
}

Result<void> check_entry_content_policy(std::string_view path, std::uint64_t size, std::uint64_t packed_size,
                                        ContentPolicyMode mode) {
  TRY(check_entry_limits(path, size, packed_size, mode));
  if (mode == ContentPolicyMode::unrestricted) return {};
  const auto extension = extension_of(path);
  bool allowed = !is_one_of(extension, blocked_extensions);
  if (mode == ContentPolicyMode::simulator) {
    if (is_script_path(path)) allowed = is_approved_html_ui_script_path(path);
    if (extension == "wasm") allowed = is_approved_simulator_wasm_path(path);
  }
  if (!allowed) return fail("ZIP entry type is not allowed by the tvpkg-1 content policy: {}.", path);
  return {};
}

bool has_forbidden_signature(std::string_view first_bytes) {
  static constexpr auto signatures = {"MZ"sv,
                                      "\x7F"
                                      "ELF"sv,
                                      "\0asm"sv,
                                      "#!"sv,
                                      "\xFE\xED\xFA\xCE"sv,
                                      "\xFE\xED\xFA\xCF"sv,
                                      "\xCE\xFA\xED\xFE"sv,
                                      "\xCF\xFA\xED\xFE"sv};
  return std::ranges::any_of(signatures, [&](std::string_view s) { return first_bytes.starts_with(s); });
}

Result<void> check_entry_signature(std::string_view path, std::string_view first_bytes, FileReviewClass review_class) {
  const bool forbidden = has_forbidden_signature(first_bytes);
  switch (review_class) {
    case FileReviewClass::script:
      if (forbidden && !first_bytes.starts_with("#!"))
        return fail("Reviewed script contains a mismatched binary header.");
      return {};
    case FileReviewClass::webassembly:
      if (!first_bytes.starts_with(wasm_header))
        return fail("Reviewed WebAssembly content requires the WebAssembly version 1 header.");
      return {};
    case FileReviewClass::none:
      break;
  }
  if (extension_of(path) == "wasm") {
    if (!is_approved_simulator_wasm_path(path) || !first_bytes.starts_with(wasm_header))
      return fail("Creator simulator WASM requires the WebAssembly version 1 header: {}.", path);
  } else if (forbidden) {
    return fail("ZIP entry contains a forbidden executable or script signature: {}.", path);
  }
  return {};
}

Result<FileReviewClass> read_file_content_class(const Json& file) {
  const bool script = has_text(file, "contentClass", "script");
  if (!script && !has_text(file, "contentClass", "webassembly")) return FileReviewClass::none;
  if (!is_approved_without_execution(file))
    return fail("Reviewed file delivery requires an explicit non-executing canonical approval.");
  return script ? FileReviewClass::script : FileReviewClass::webassembly;
}

Result<void> check_html_ui_script_declaration(std::string_view path, const Json& file) {
  if (!is_script_path(path)) return {};
  if (!is_approved_html_ui_script_path(path) || !has_text(file, "contentClass", "script") ||
      !is_approved_without_execution(file))
    return fail("Creator html_ui script lacks its canonical non-executing review declaration.");
  return {};
}

Result<void> check_simulator_wasm_declaration(std::string_view path, const Json& file) {
  if (extension_of(path) != "wasm") return {};
  if (!is_approved_simulator_wasm_path(path) || !has_text(file, "contentClass", "webassembly") ||
      !is_approved_without_execution(file))
    return fail("Creator simulator WASM lacks its canonical non-executing review declaration.");
  return {};
}

Result<void> check_simulator_wasm_placement(std::string_view source, std::string_view destination) {
  if (extension_of(source) != "wasm" && extension_of(destination) != "wasm") return {};
  if (!is_approved_simulator_wasm_path(source) || !is_approved_simulator_wasm_path(destination))
    return fail("Creator simulator WASM requires an approved source and destination path.");
  return {};
}

Result<void> add_entry_sizes(PayloadTotals& totals, std::uint64_t size, std::uint64_t packed_size) {
  if (__builtin_add_overflow(totals.size, size, &totals.size)) return fail("ZIP uncompressed size overflow.");
  if (__builtin_add_overflow(totals.packed_size, packed_size, &totals.packed_size))
    return fail("ZIP compressed size overflow.");
  if (totals.size > max_package_bytes) return fail("ZIP exceeds the total uncompressed size limit.");
  return {};
}

Result<void> check_total_payload_limits(const PayloadTotals& totals) {
  if (exceeds_ratio(totals.size, totals.packed_size, total_ratio))
    return fail("ZIP payload exceeds the {}:1 total compression ratio limit.", total_ratio);
  return {};
}

}  // namespace hub
