#include "shell/page_assets.hpp"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include <brotli/decode.h>

#include "base/url.hpp"
#include "shell/page_config.hpp"

namespace hub {
namespace {

std::string unpacked(std::string_view packed) {
  const std::unique_ptr<BrotliDecoderState, decltype(&BrotliDecoderDestroyInstance)> decoder(
      BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
  const auto* next = reinterpret_cast<const std::uint8_t*>(packed.data());
  auto left = packed.size();
  std::string plain;
  for (auto state = BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT; state == BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT;) {
    std::size_t none = 0, size = 0;
    state = BrotliDecoderDecompressStream(decoder.get(), &left, &next, &none, nullptr, nullptr);
    const auto* const block = BrotliDecoderTakeOutput(decoder.get(), &size);
    plain.append(reinterpret_cast<const char*>(block), size);
  }
  return plain;
}

}  // namespace

const PageAsset& resolve_asset(std::span<const PageAsset> assets, std::string_view request_path) {
  if (request_path.ends_with('/')) request_path.remove_suffix(1);
  auto path = percent_decoded(request_path);
  if (!path.starts_with('/')) path = '/' + path;
  for (const auto& key : {path, path + ".html", path + "/index.html"})
    if (const auto found = std::ranges::find(assets, key, &PageAsset::path); found != assets.end()) return *found;
  return *std::ranges::find(assets, "/index.html", &PageAsset::path);
}

PageFile page_file(std::span<const PageAsset> assets, std::string_view request_path) {
  const auto& asset = resolve_asset(assets, request_path);
  PageFile file{unpacked(asset.packed), std::string(asset.content_type), {}};
  if (!asset.path.ends_with(".html")) return file;
  std::vector<std::string_view> digests;
  for (const auto& each : assets)
    if (!each.script_digest.empty()) digests.push_back(each.script_digest);
  file.policy = content_security_policy(digests);
  return file;
}

}  // namespace hub
