#pragma once
// The files of the page, packed into the program when it is built. Nothing of the user interface is read from disk.

#include <span>
#include <string_view>

#include "platform/window.hpp"

namespace hub {

struct PageAsset {
  std::string_view path;  // from the page's root, with its first slash
  std::string_view content_type;
  std::string_view packed;         // Brotli
  std::string_view script_digest;  // SHA-256 in Base64, of scripts alone
};

/// Linked only into the programs that have a window.
std::span<const PageAsset> page_assets();

/// An unknown path falls back to /index.html, which must be among the assets.
const PageAsset& resolve_asset(std::span<const PageAsset> assets, std::string_view request_path);

/// The decompressed asset, with the content security policy if it is HTML.
PageFile page_file(std::span<const PageAsset> assets, std::string_view request_path);

}  // namespace hub
