#include "platform/secret_store.hpp"

#include <map>
#include <mutex>
#include <stdexcept>

#include <openssl/evp.h>
#include <openssl/rand.h>

#include "base/limits.hpp"
#include "base/uuid.hpp"
#include "platform/files.hpp"
#include "platform/keyring.hpp"
#include "platform/state_file.hpp"
#include "platform/system_error.hpp"

namespace hub {
namespace {

// NAME.sealed: key id, nonce, ciphertext, tag. NAME.key: key id, key. The id is a UUID as text.
constexpr std::size_t id_size = 36, key_size = 32, nonce_size = 12, tag_size = 16;
constexpr std::size_t max_file_size = 64 * limits::kib;

constexpr std::string_view unable_to_save = "Unable to save protected data: ";

struct Key {
  std::string id, bytes;
};

std::string sealed_name(const SecretPlace& place) { return place.name + ".sealed"; }
std::string key_name(const SecretPlace& place) { return place.name + ".key"; }

unsigned char* raw(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }
const unsigned char* raw(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

std::string random_bytes(std::size_t count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(raw(bytes), static_cast<int>(count)) != 1) throw std::runtime_error("No random bytes are available.");
  return bytes;
}

enum Direction { decrypt, encrypt };

/// Encrypting fills `tag`; decrypting checks it, and answers nothing when it does not fit.
std::optional<std::string> run_cipher(Direction direction, const Key& key, std::string_view nonce,
                                      std::string_view context, std::string_view input, std::string& tag) {
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> owner(EVP_CIPHER_CTX_new(),
                                                                              EVP_CIPHER_CTX_free);
  auto* const cipher = owner.get();
  std::string output(input.size(), '\0');
  int size = 0;
  const bool done =
      cipher && EVP_CipherInit_ex2(cipher, EVP_aes_256_gcm(), raw(key.bytes), raw(nonce), direction, nullptr) == 1 &&
      EVP_CipherUpdate(cipher, nullptr, &size, raw(context), static_cast<int>(context.size())) == 1 &&
      EVP_CipherUpdate(cipher, raw(output), &size, raw(input), static_cast<int>(input.size())) == 1 &&
      (direction == encrypt || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, tag_size, tag.data()) == 1) &&
      EVP_CipherFinal_ex(cipher, raw(output) + size, &size) == 1 &&
      (direction == decrypt || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_GET_TAG, tag_size, tag.data()) == 1);
  if (!done) return {};
  return output;
}

/// The keys that this process has put into the keyring or fetched from it.
class KeyCache {
 public:
  std::optional<Key> find(const std::string& id) {
    const std::lock_guard lock(mutex_);
    const auto found = keys_.find(id);
    return found == keys_.end() ? std::optional<Key>() : Key{id, found->second};
  }
  Key keep(Key key) {
    const std::lock_guard lock(mutex_);
    keys_[key.id] = key.bytes;
    return key;
  }

 private:
  std::mutex mutex_;
  std::map<std::string, std::string> keys_;
};

KeyCache& key_cache() {
  static auto& cache = *new KeyCache;
  return cache;
}

/// EBADMSG when the file is absent or holds another key.
Result<Key> key_from_file(const SecretPlace& place, const std::string& id) {
  const auto file = read_file(place.folder / key_name(place), max_file_size);
  if (!file && !is_not_found(file.error()) && file.error().system_code != EFBIG) return std::unexpected(file.error());
  if (!file || file->size() != id_size + key_size || !file->starts_with(id)) return system_failure(EBADMSG);
  return Key{id, file->substr(id_size)};
}

std::optional<Key> key_at_hand(const SecretPlace& place, const std::string& id) {
  const auto key = key_from_file(place, id);
  return key ? *key : key_cache().find(id);
}

Result<Key> fetch_key(const SecretPlace& place, const std::string& id) {
  if (place.keyring_label.empty()) return key_from_file(place, id);
  if (auto key = key_at_hand(place, id)) return *std::move(key);
  const auto bytes = decode_base64(find_keyring_secret(id).value_or(""));
  if (!bytes || bytes->size() != key_size) return system_failure(ENOKEY);
  return key_cache().keep({id, *bytes});
}

Result<Key> create_key(const SecretPlace& place) {
  const Key key{format_uuid(random_uuid()), random_bytes(key_size)};
  if (!place.keyring_label.empty() && store_keyring_secret(key.id, place.keyring_label, encode_base64(key.bytes)))
    return key_cache().keep(key);
  TRY(publish_file(place.folder / key_name(place), {key.id, key.bytes}).or_say(unable_to_save));
  return key;
}

Result<std::string> read_sealed(const SecretPlace& place) {
  auto file = read_file(place.folder / sealed_name(place), max_file_size);
  if (!file && file.error().system_code != EFBIG) return file;
  if (!file || file->size() < id_size + nonce_size + tag_size || !is_canonical_uuid_text(file->substr(0, id_size)))
    return system_failure(EBADMSG);
  return file;
}

std::optional<std::string> present_key_id(const SecretPlace& place) {
  const auto file = read_sealed(place);
  return file ? file->substr(0, id_size) : std::optional<std::string>();
}

}  // namespace

Result<std::string> read_secret(const SecretPlace& place, std::string_view context) {
  TRY(const auto file, read_sealed(place));
  TRY(const auto key, fetch_key(place, file.substr(0, id_size)));
  const auto sealed =
      std::string_view(file).substr(id_size + nonce_size, file.size() - id_size - nonce_size - tag_size);
  auto tag = file.substr(file.size() - tag_size);
  auto secret = run_cipher(decrypt, key, file.substr(id_size, nonce_size), context, sealed, tag);
  if (!secret) return system_failure(EBADMSG);
  return *std::move(secret);
}

bool is_secret_invalid(const Failure& failure) { return failure.system_code == EBADMSG; }

Result<void> write_secret(const SecretPlace& place, std::string_view secret, std::string_view context) {
  TRY(create_folders(place.folder));
  const auto previous_id = present_key_id(place);
  const auto previous = previous_id ? key_at_hand(place, *previous_id) : std::nullopt;
  TRY(const auto key, previous ? Result<Key>(*previous) : create_key(place));
  const auto nonce = random_bytes(nonce_size);
  std::string tag(tag_size, '\0');
  const auto sealed = run_cipher(encrypt, key, nonce, context, secret, tag);
  if (!sealed) return fail("The secret could not be encrypted.");
  TRY(publish_file(place.folder / sealed_name(place), {key.id, nonce, *sealed, tag}).or_say(unable_to_save));
  // A keyring that has just refused the new key is not waited for a second time.
  if (previous_id && !previous && key_cache().find(key.id)) remove_keyring_secret(*previous_id);
  return {};
}

Result<void> remove_secret(const SecretPlace& place) {
  const auto id = present_key_id(place);
  TRY(remove_file_if_present(place.folder / sealed_name(place)));
  if (id && !place.keyring_label.empty() && !key_from_file(place, *id)) remove_keyring_secret(*id);
  ignore(remove_file(place.folder / key_name(place)), "a key without its secret is harmless");
  return {};
}

}  // namespace hub
