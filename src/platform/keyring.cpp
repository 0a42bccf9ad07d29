#include "platform/keyring.hpp"

#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <memory>
#include <thread>

#include <libsecret/secret.h>

#include "base/settings.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr auto call_timeout = 3s, dialog_timeout = 60s;

struct Unref {
  void operator()(gpointer object) const { g_object_unref(object); }
  void operator()(GList* objects) const { g_list_free_full(objects, g_object_unref); }
  void operator()(GHashTable* table) const { g_hash_table_unref(table); }
  void operator()(SecretValue* value) const { secret_value_unref(value); }
};
template <class T>
using Owned = std::unique_ptr<T, Unref>;

/// Cancels the calls that are given it once the time is up; libsecret would wait 25 s for each.
class Deadline {
 public:
  explicit Deadline(std::chrono::seconds limit)
      : timer_([this, limit](std::stop_token finished) {
          std::mutex mutex;
          std::unique_lock lock(mutex);
          std::condition_variable_any().wait_for(lock, finished, limit, [] { return false; });
          if (!finished.stop_requested()) g_cancellable_cancel(cancellable_.get());
        }) {}
  operator GCancellable*() const { return cancellable_.get(); }

 private:
  Owned<GCancellable> cancellable_{g_cancellable_new()};
  std::jthread timer_;
};

// A keyring that has been locked since login finds no item when the schema's name has to match too.
const SecretSchema schema{settings::application_id.data(),
                          SECRET_SCHEMA_DONT_MATCH_NAME,
                          {{"talvena-hub-key", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

Owned<GHashTable> attributes_of(const std::string& id) {
  return Owned<GHashTable>(secret_attributes_build(&schema, schema.attributes[0].name, id.c_str(), nullptr));
}

/// A proxy of its own: libsecret's shared one keeps a session that does not survive a restart of the daemon.
Owned<SecretService> connect(const Deadline& deadline) {
  if (std::getenv("APPDATA")) return {};
  return Owned<SecretService>(
      secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION, deadline, nullptr));
}

/// Includes locked items, which secret_password_lookup_sync() reports as absent.
Owned<GList> search(SecretService* service, const std::string& id, const Deadline& deadline) {
  return Owned<GList>(
      secret_service_search_sync(service, &schema, attributes_of(id).get(), SECRET_SEARCH_NONE, deadline, nullptr));
}

std::optional<std::string> load_secret(SecretItem* item, const Deadline& deadline) {
  if (!secret_item_load_secret_sync(item, deadline, nullptr)) return {};
  const Owned<SecretValue> value(secret_item_get_secret(item));
  const char* const text = value ? secret_value_get_text(value.get()) : nullptr;
  if (!text) return {};
  return text;
}

}  // namespace

std::optional<std::string> find_keyring_secret(const std::string& id) {
  const Deadline deadline(call_timeout);
  const auto service = connect(deadline);
  const auto items = service ? search(service.get(), id, deadline) : nullptr;
  if (!items) return {};
  auto* const item = SECRET_ITEM(items->data);
  if (!secret_item_get_locked(item)) return load_secret(item, deadline);

  static std::atomic<bool> has_asked = false;
  if (has_asked.exchange(true)) return {};
  if (secret_service_unlock_sync(service.get(), items.get(), Deadline(dialog_timeout), nullptr, nullptr) < 1) return {};
  return load_secret(item, Deadline(call_timeout));
}

bool store_keyring_secret(const std::string& id, const std::string& label, const std::string& secret) {
  const Deadline deadline(call_timeout);
  const auto service = connect(deadline);
  if (!service) return false;
  const Owned<SecretCollection> collection(secret_collection_for_alias_sync(service.get(), SECRET_COLLECTION_DEFAULT,
                                                                            SECRET_COLLECTION_NONE, deadline, nullptr));
  if (!collection || secret_collection_get_locked(collection.get())) return false;
  const Owned<SecretValue> value(secret_value_new(secret.c_str(), -1, "text/plain"));
  const Owned<SecretItem> item(secret_item_create_sync(collection.get(), &schema, attributes_of(id).get(),
                                                       label.c_str(), value.get(), SECRET_ITEM_CREATE_REPLACE, deadline,
                                                       nullptr));
  const auto found = item ? search(service.get(), id, deadline) : nullptr;
  return found && load_secret(SECRET_ITEM(found->data), deadline) == secret;
}

void remove_keyring_secret(const std::string& id) {
  const Deadline deadline(call_timeout);
  if (const auto service = connect(deadline))
    secret_service_clear_sync(service.get(), &schema, attributes_of(id).get(), deadline, nullptr);
}

}  // namespace hub
