#pragma once
// Keeps an update of the Hub and all other operations apart: an update starts only while nothing runs, and nothing
// begins once it starts. The outermost lock of the process; nobody ever waits for it.

#include <string>
#include <vector>

#include "base/result.hpp"

namespace hub {

/// RAII guard of one running operation.
class OperationActivity {
 public:
  static Result<OperationActivity> begin(std::string name = {});
  OperationActivity(OperationActivity&& other) noexcept
      : name_(std::move(other.name_)), held_(std::exchange(other.held_, false)) {}
  OperationActivity& operator=(OperationActivity&&) = delete;
  ~OperationActivity();

 private:
  explicit OperationActivity(std::string name) : name_(std::move(name)) {}
  std::string name_;
  bool held_ = true;
};

/// The names of those that were given one.
std::vector<std::string> running_operations();

/// The start of an update. Once the installer was launched, keep() leaves the gate shut until the process ends.
class HubUpdateActivity {
 public:
  static Result<HubUpdateActivity> begin();
  HubUpdateActivity(HubUpdateActivity&& other) noexcept : held_(std::exchange(other.held_, false)) {}
  HubUpdateActivity& operator=(HubUpdateActivity&&) = delete;
  ~HubUpdateActivity();
  void keep() { held_ = false; }

 private:
  HubUpdateActivity() = default;
  bool held_ = true;
};

}  // namespace hub
