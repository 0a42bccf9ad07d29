#include "base/time.hpp"

#include <algorithm>
#include <array>

#include <fmt/core.h>

namespace hub {
namespace {

using namespace std::chrono;

constexpr std::array weekday_names{"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
constexpr std::array month_names{"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

/// Takes a number of exactly `digits` digits off the front.
std::optional<int> take_number(std::string_view& text, std::size_t digits) {
  int number = 0;
  if (text.size() < digits) return {};
  for (std::size_t i = 0; i < digits; ++i) {
    if (text[i] < '0' || text[i] > '9') return {};
    number = number * 10 + (text[i] - '0');
  }
  text.remove_prefix(digits);
  return number;
}

bool take(std::string_view& text, std::string_view expected) {
  if (!text.starts_with(expected)) return false;
  text.remove_prefix(expected.size());
  return true;
}

std::optional<Instant> instant_of(int year_number, int month_number, int day_number, seconds time_of_day) {
  const year_month_day date{year(year_number), month(static_cast<unsigned>(month_number)),
                            day(static_cast<unsigned>(day_number))};
  if (!date.ok()) return {};
  // "Never" is often written as the year 9999, and 64 bits of nanoseconds end in 2262.
  const auto day = std::clamp(sys_days(date), sys_days(year(1678) / 1 / 1), sys_days(year(2261) / 12 / 31));
  return Instant(day) + time_of_day;
}

std::optional<seconds> take_time_of_day(std::string_view& text) {
  const auto hour = take_number(text, 2);
  if (!hour || *hour > 23 || !take(text, ":")) return {};
  const auto minute = take_number(text, 2);
  if (!minute || *minute > 59 || !take(text, ":")) return {};
  const auto second = take_number(text, 2);
  if (!second || *second > 60) return {};
  return hours(*hour) + minutes(*minute) + seconds(*second);
}

}  // namespace

Instant now() { return time_point_cast<nanoseconds>(system_clock::now()); }

std::string format_rfc3339(Instant instant) {
  const auto days_part = floor<days>(instant);
  const year_month_day date(days_part);
  const hh_mm_ss time(instant - days_part);
  const auto nanos = time.subseconds().count();
  std::string text =
      fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()),
                  time.hours().count(), time.minutes().count(), time.seconds().count());
  if (nanos % 1000 != 0) text += fmt::format(".{:09}", nanos);
  else if (nanos % 1'000'000 != 0) text += fmt::format(".{:06}", nanos / 1000);
  else if (nanos != 0) text += fmt::format(".{:03}", nanos / 1'000'000);
  return text += "+00:00";
}

std::optional<Instant> seconds_after(Instant start, std::uint64_t count) {
  if (count >= static_cast<std::uint64_t>(floor<seconds>(Instant::max() - std::max(start, Instant())).count()))
    return {};
  return start + seconds(count);
}

std::string now_rfc3339() { return format_rfc3339(now()); }

std::optional<Instant> parse_rfc3339(std::string_view text) {
  const auto year_number = take_number(text, 4);
  if (!year_number || !take(text, "-")) return {};
  const auto month_number = take_number(text, 2);
  if (!month_number || !take(text, "-")) return {};
  const auto day_number = take_number(text, 2);
  if (!day_number || !(take(text, "T") || take(text, "t") || take(text, " "))) return {};
  const auto time = take_time_of_day(text);
  if (!time) return {};
  nanoseconds fraction{0};
  if (take(text, ".")) {
    std::size_t digits = 0;
    for (nanoseconds unit{100'000'000}; digits < text.size() && text[digits] >= '0' && text[digits] <= '9'; ++digits) {
      fraction += unit * (text[digits] - '0');
      unit /= 10;
    }
    if (digits == 0) return {};
    text.remove_prefix(digits);
  }
  minutes offset{0};
  if (!take(text, "Z") && !take(text, "z")) {
    const int sign = take(text, "+") ? 1 : take(text, "-") ? -1 : 0;
    const auto hour = take_number(text, 2);
    if (sign == 0 || !hour || *hour > 23 || !take(text, ":")) return {};
    const auto minute = take_number(text, 2);
    if (!minute || *minute > 59) return {};
    offset = sign * (hours(*hour) + minutes(*minute));
  }
  if (!text.empty()) return {};
  const auto instant = instant_of(*year_number, *month_number, *day_number, *time);
  if (!instant) return {};
  return *instant + fraction - offset;
}

std::string format_http_date(Instant instant) {
  const auto days_part = floor<days>(instant);
  const year_month_day date(days_part);
  return fmt::format("{}, {:02} {} {:04} {} GMT", weekday_names[weekday(days_part).c_encoding()], unsigned(date.day()),
                     month_names[unsigned(date.month()) - 1], int(date.year()), format_rfc3339(instant).substr(11, 8));
}

std::optional<Instant> parse_http_date(std::string_view written) {
  auto text = written;
  const auto comma = text.find(", ");
  if (comma != 3) return {};
  text.remove_prefix(5);
  const auto day_number = take_number(text, 2);
  if (!day_number || !take(text, " ")) return {};
  int month_number = 1;
  for (const auto* name : month_names) {
    if (take(text, name)) break;
    ++month_number;
  }
  if (month_number > 12 || !take(text, " ")) return {};
  const auto year_number = take_number(text, 4);
  if (!year_number || !take(text, " ")) return {};
  const auto time = take_time_of_day(text);
  const auto instant = time ? instant_of(*year_number, month_number, *day_number, *time) : std::nullopt;
  if (!instant || format_http_date(*instant) != written) return {};
  return instant;
}

std::string time_stamp_17(Instant instant) {
  std::string digits;
  for (const char c : format_rfc3339(floor<milliseconds>(instant)).substr(0, 19))
    if (c >= '0' && c <= '9') digits += c;
  const auto millis = duration_cast<milliseconds>(instant - floor<seconds>(instant)).count();
  return digits + fmt::format("{:03}", millis);
}

std::uint64_t unix_milliseconds(Instant instant) {
  return static_cast<std::uint64_t>(duration_cast<milliseconds>(instant.time_since_epoch()).count());
}

}  // namespace hub
