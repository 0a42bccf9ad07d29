#pragma once
// Owns what a GLib call has returned: one reference to an object, an error or a string.

#include <memory>

#include <glib-object.h>

namespace hub {

struct GlibFree {
  void operator()(gpointer object) const { g_object_unref(object); }
  void operator()(GList* objects) const { g_list_free_full(objects, g_object_unref); }
  void operator()(GHashTable* table) const { g_hash_table_unref(table); }
  void operator()(GVariant* value) const { g_variant_unref(value); }
  void operator()(GError* error) const { g_error_free(error); }
  void operator()(char* text) const { g_free(text); }
};

template <class T>
using Owned = std::unique_ptr<T, GlibFree>;

}  // namespace hub
