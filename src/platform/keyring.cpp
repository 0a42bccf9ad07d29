#include "platform/keyring.hpp"

#include <atomic>
#include <cstdlib>
#include <functional>
#include <future>
#include <memory>

#include <libsecret/secret.h>

#include "base/settings.hpp"
#include "platform/glib_owned.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr auto call_timeout = 3s, dialog_timeout = 60s;

using OwnedSecret = std::unique_ptr<SecretValue, decltype([](SecretValue* value) { secret_value_unref(value); })>;

/// Runs `calls` on a thread of its own and answers T{} when they take too long. They are then cancelled, but not waited
/// for: libsecret does not return from every cancelled call.
template <class Calls, class T = std::invoke_result_t<Calls, GCancellable*>>
T within(std::chrono::seconds limit, Calls calls) {
  const std::shared_ptr<GCancellable> cancellable(g_cancellable_new(), GlibFree());
  std::packaged_task<T()> task([=] { return calls(cancellable.get()); });
  auto answer = task.get_future();
  if (!start_detached(std::move(task))) return T{};
  if (answer.wait_for(limit) == std::future_status::ready) return answer.get();
  g_cancellable_cancel(cancellable.get());
  return T{};
}

// A keyring that has been locked since login finds no item when the schema's name has to match too.
const SecretSchema schema{settings::application_id.data(),
                          SECRET_SCHEMA_DONT_MATCH_NAME,
                          {{"talvena-hub-key", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

Owned<GHashTable> attributes_of(const std::string& id) {
  return Owned<GHashTable>(secret_attributes_build(&schema, schema.attributes[0].name, id.c_str(), nullptr));
}

/// A proxy of its own: libsecret's shared one keeps a session that does not survive a restart of the daemon.
Owned<SecretService> connect(GCancellable* cancel) {
  return Owned<SecretService>(
      secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_OPEN_SESSION, cancel, nullptr));
}

/// Includes locked items, which secret_password_lookup_sync() reports as absent.
Owned<GList> search(SecretService* service, const std::string& id, GCancellable* cancel) {
  return Owned<GList>(
      secret_service_search_sync(service, &schema, attributes_of(id).get(), SECRET_SEARCH_NONE, cancel, nullptr));
}

std::optional<std::string> load_secret(SecretItem* item, GCancellable* cancel) {
  if (!secret_item_load_secret_sync(item, cancel, nullptr)) return {};
  const OwnedSecret value(secret_item_get_secret(item));
  const char* const text = value ? secret_value_get_text(value.get()) : nullptr;
  if (!text) return {};
  return text;
}

struct Lookup {
  bool is_locked = false;
  std::optional<std::string> secret;
};

Lookup look_up(const std::string& id, GCancellable* cancel) {
  const auto service = connect(cancel);
  const auto items = service ? search(service.get(), id, cancel) : nullptr;
  if (!items) return {};
  auto* const item = SECRET_ITEM(items->data);
  if (secret_item_get_locked(item)) return {.is_locked = true};
  return {.secret = load_secret(item, cancel)};
}

/// The dialog is never cancelled: an answer that comes too late for this lookup still serves the next one.
bool ask_to_unlock(const std::string& id, GCancellable* cancel) {
  const auto service = connect(cancel);
  const auto items = service ? search(service.get(), id, cancel) : nullptr;
  return items && secret_service_unlock_sync(service.get(), items.get(), nullptr, nullptr, nullptr) > 0;
}

bool store(const std::string& id, const std::string& label, const std::string& secret, GCancellable* cancel) {
  const auto service = connect(cancel);
  if (!service) return false;
  const Owned<SecretCollection> collection(secret_collection_for_alias_sync(service.get(), SECRET_COLLECTION_DEFAULT,
                                                                            SECRET_COLLECTION_NONE, cancel, nullptr));
  if (!collection || secret_collection_get_locked(collection.get())) return false;
  const OwnedSecret value(secret_value_new(secret.c_str(), -1, "text/plain"));
  const Owned<SecretItem> item(secret_item_create_sync(collection.get(), &schema, attributes_of(id).get(),
                                                       label.c_str(), value.get(), SECRET_ITEM_CREATE_REPLACE, cancel,
                                                       nullptr));
  return item && look_up(id, cancel).secret == secret;
}

bool clear(const std::string& id, GCancellable* cancel) {
  const auto service = connect(cancel);
  return service && secret_service_clear_sync(service.get(), &schema, attributes_of(id).get(), cancel, nullptr);
}

bool may_use_keyring() { return !std::getenv("APPDATA"); }

}  // namespace

std::optional<std::string> find_keyring_secret(const std::string& id) {
  if (!may_use_keyring()) return {};
  static std::atomic<bool> has_asked = false;
  auto found = within(call_timeout, std::bind_front(look_up, id));
  if (found.is_locked && !has_asked.exchange(true) && within(dialog_timeout, std::bind_front(ask_to_unlock, id)))
    found = within(call_timeout, std::bind_front(look_up, id));
  return found.secret;
}

bool store_keyring_secret(const std::string& id, const std::string& label, const std::string& secret) {
  return may_use_keyring() && within(call_timeout, std::bind_front(store, id, label, secret));
}

void remove_keyring_secret(const std::string& id) {
  if (may_use_keyring()) within(call_timeout, std::bind_front(clear, id));
}

}  // namespace hub
