#include "platform/device_key_store.hpp"

#include <mutex>

#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include "platform/files.hpp"
#include "platform/secret_store.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view key_name = "Talvena Hub Reviewer Device Identity v1";
constexpr std::size_t public_key_size = 91;
constexpr int scalar_size = 32;

struct Free {
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(EVP_PKEY_CTX* context) const { EVP_PKEY_CTX_free(context); }
  void operator()(ECDSA_SIG* signature) const { ECDSA_SIG_free(signature); }
};
using DeviceKey = std::unique_ptr<EVP_PKEY, Free>;

/// Empty when the key cannot be encoded.
std::string to_der(int (*encode)(const EVP_PKEY*, unsigned char**), const DeviceKey& key) {
  std::string der(static_cast<std::size_t>(std::max(encode(key.get(), nullptr), 0)), '\0');
  auto* next = reinterpret_cast<unsigned char*>(der.data());
  return !der.empty() && encode(key.get(), &next) > 0 ? der : "";
}

Result<DeviceKey> create_key(const SecretPlace& place) {
  DeviceKey key(EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256"));
  const auto der = key ? to_der(i2d_PrivateKey, key) : "";
  if (der.empty()) return fail("Windows could not create the reviewer device identity.");
  const auto written = write_secret(place, der, key_name);
  if (!written && is_disk_full(written.error())) return std::unexpected(written.error());
  if (!written) return fail("Windows could not finalize the reviewer device identity.");
  return key;
}

Result<DeviceKey> open_or_create_reviewer_device_key(LostKey lost = LostKey::fail) {
  const auto folder = resolve_hub_account_folder();
  if (!folder) return fail("Windows could not open the reviewer device key store.");
  const SecretPlace place{*folder, "device"};

  static auto& creation = *new std::mutex;
  const std::lock_guard lock(creation);
  const auto der = read_secret(place, key_name);
  if (!der && (is_not_found(der.error()) || (lost == LostKey::replace && is_secret_invalid(der.error()))))
    return create_key(place);
  const auto* next = der ? reinterpret_cast<const unsigned char*>(der->data()) : nullptr;
  DeviceKey key(next ? d2i_PrivateKey(EVP_PKEY_EC, nullptr, &next, static_cast<long>(der->size())) : nullptr);
  if (!key) return fail("Windows could not open the reviewer device identity.");
  return key;
}

}  // namespace

Result<std::string> export_device_public_key(LostKey lost) {
  TRY(const auto key, open_or_create_reviewer_device_key(lost));
  auto der = to_der(i2d_PUBKEY, key);
  if (der.empty()) return fail("Windows could not export the reviewer public key.");
  if (der.size() != public_key_size) return fail("Windows returned an invalid reviewer public key.");
  return der;
}

Result<std::string> sign_with_device_key(const Digest& digest) {
  TRY(const auto key, open_or_create_reviewer_device_key());
  const std::unique_ptr<EVP_PKEY_CTX, Free> context(EVP_PKEY_CTX_new(key.get(), nullptr));
  unsigned char der[80];
  std::size_t size = sizeof der;
  const bool is_signed = context && EVP_PKEY_sign_init(context.get()) == 1 &&
                         EVP_PKEY_sign(context.get(), der, &size, digest.data(), digest.size()) == 1;
  const unsigned char* next = der;
  const std::unique_ptr<ECDSA_SIG, Free> signature(is_signed ? d2i_ECDSA_SIG(nullptr, &next, static_cast<long>(size))
                                                             : nullptr);
  unsigned char pair[2 * scalar_size];
  if (!signature || BN_bn2binpad(ECDSA_SIG_get0_r(signature.get()), pair, scalar_size) < 0 ||
      BN_bn2binpad(ECDSA_SIG_get0_s(signature.get()), pair + scalar_size, scalar_size) < 0)
    return fail("Windows could not sign the reviewer receipt.");
  return std::string(std::begin(pair), std::end(pair));
}

}  // namespace hub
