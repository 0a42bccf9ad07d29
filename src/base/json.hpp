#pragma once
// One JSON value. An object keeps its members in the order of the text, a repeated key included, so that a reader
// can refuse it; find() gives the last one. Integers and floating numbers stay apart: 12 is never 12.0.

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.hpp"

namespace hub {

class Json {
 public:
  struct Member;
  using Array = std::vector<Json>;
  using Object = std::vector<Member>;

  Json() = default;
  Json(bool value);
  Json(std::uint64_t value);
  Json(double value);
  Json(const char* value);
  Json(std::string_view value);
  Json(std::string value);
  Json(Array value);
  Json(Object value);
  /// Only negative integers are stored signed, so that equal numbers have one representation.
  static Json integer(std::int64_t value);

  bool is_null() const { return std::holds_alternative<std::nullptr_t>(value_); }
  const bool* if_bool() const { return std::get_if<bool>(&value_); }
  const std::uint64_t* if_unsigned() const { return std::get_if<std::uint64_t>(&value_); }
  const std::int64_t* if_negative() const { return std::get_if<std::int64_t>(&value_); }
  const double* if_floating() const { return std::get_if<double>(&value_); }
  const std::string* if_text() const { return std::get_if<std::string>(&value_); }
  std::string* if_text() { return std::get_if<std::string>(&value_); }
  const Array* if_array() const { return std::get_if<Array>(&value_); }
  Array* if_array() { return std::get_if<Array>(&value_); }
  const Object* if_object() const { return std::get_if<Object>(&value_); }
  Object* if_object() { return std::get_if<Object>(&value_); }

  /// The last member of that name; nothing when there is none or this is no object.
  const Json* find(std::string_view key) const;
  /// The same when it is of that kind: find<std::string>("id"), find<std::uint64_t>, find<bool>, find<Json::Array> ...
  template <class T>
  const T* find(std::string_view key) const {
    const auto* member = find(key);
    return member ? std::get_if<T>(&member->value_) : nullptr;
  }

  /// A copy of a member that is a string.
  std::optional<std::string> text(std::string_view key) const;

  /// Objects are equal whatever the order of their members; 1 and 1.0 are not equal.
  friend bool operator==(const Json&, const Json&);

 private:
  std::variant<std::nullptr_t, bool, std::uint64_t, std::int64_t, double, std::string, Array, Object> value_;
};

struct Json::Member {
  std::string key;
  Json value;
  friend bool operator==(const Member&, const Member&) = default;
};

inline Json::Json(bool value) : value_(value) {}
inline Json::Json(std::uint64_t value) : value_(value) {}
inline Json::Json(double value) : value_(value) {}
inline Json::Json(const char* value) : value_(std::string(value)) {}
inline Json::Json(std::string_view value) : value_(std::string(value)) {}
inline Json::Json(std::string value) : value_(std::move(value)) {}
inline Json::Json(Array value) : value_(std::move(value)) {}
inline Json::Json(Object value) : value_(std::move(value)) {}

template <class T>
Json or_null(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

enum class Repeats { kept, last_wins };
enum class Layout { compact, indented };

/// Reads one value with nothing but white space around it. Refuses more than 128 nested levels, a byte order mark,
/// lone surrogates, all that is not UTF-8, and large texts of mostly tiny values. The failure tells the line and the
/// column.
Result<Json> parse_json(std::string_view text, Repeats = Repeats::kept);

/// The same for a large text that is mostly one array, the root's member `key`. Each object in it goes to `take` as
/// soon as it is read and is left out of the answer, so that the next one reuses its memory.
Result<Json> parse_json_in_parts(std::string_view text, std::string_view key,
                                 const std::function<Result<void>(Json)>& take);

/// As parse_json() for documents from outside, with the label's messages: size, syntax, trailing data, in that order.
Result<Json> parse_bounded_json(std::string_view bytes, std::size_t max_size, std::string_view label);

/// A member of such a document that must be a text, neither empty nor with white space around it.
Result<std::string> require_manifest_string(const Json& object, std::string_view key, std::string_view label);

void write_json(std::string& out, const Json&, Layout = Layout::compact, int level = 0);
void write_json_text(std::string& out, std::string_view text);
void new_json_line(std::string& out, int level);

/// The canonical form that is signed and hashed (RFC 8785): no white space, sorted keys, safe integers only.
Result<std::string> canonical_json_bytes(const Json&);

/// What a command's arguments become: every object ordered by key, the last of repeated keys kept.
Json sorted_by_key(Json);

}  // namespace hub
