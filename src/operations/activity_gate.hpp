#pragma once
// Keeps an update of the Hub and all other operations apart: an update starts only while nothing runs, and nothing
// begins once it starts. The outermost lock of the process; nobody ever waits for it.

#include "base/result.hpp"

namespace hub {

/// RAII guard of one running operation.
class OperationActivity {
 public:
  static Result<OperationActivity> begin();
  OperationActivity(OperationActivity&& other) noexcept : held_(std::exchange(other.held_, false)) {}
  OperationActivity& operator=(OperationActivity&&) = delete;
  ~OperationActivity();

 private:
  OperationActivity() = default;
  bool held_ = true;
};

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
