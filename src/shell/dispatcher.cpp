#include "shell/dispatcher.hpp"

#include <memory>
#include <optional>
#include <system_error>

#include "operations/activity_gate.hpp"
#include "operations/progress.hpp"
#include "operations/quarantine_folder.hpp"

namespace hub {
namespace {

/// In place: an answer may be many megabytes.
std::string success(std::string value) {
  value.insert(0, R"({"ok":)");
  value += '}';
  return value;
}

std::string error_of(const Command& command, std::string message) {
  return command.coded_errors ? error_answer(classify_operation_error(std::move(message))) : error_answer(message);
}

std::string exception_answer(const Command& command, std::string_view cause) {
  std::string message(command.exception_text);
  if (message.ends_with(": ")) message += cause;
  if (!command.exception_code.empty())
    return error_answer(NativeCommandError{std::string(command.exception_code), message});
  return error_of(command, std::move(message));
}

std::string answer_of(const Command& command, Work work, const Application& application) {
  try {
    auto answer = work.run(application);
    return answer ? success(*std::move(answer)) : error_of(command, answer.error().message);
  } catch (const std::exception& error) {
    return exception_answer(command, error.what());
  } catch (...) {
    return exception_answer(command, "unknown exception");
  }
}

/// Whatever the outcome, the answer names the folders that were set aside.
std::string run_work(const Command& command, Work work, const Application& application) {
  quarantine_paths().clear();
  auto answer = answer_of(command, std::move(work), application);
  if (!quarantine_paths().empty())
    answer.insert(answer.size() - 1, R"(,"quarantinePaths":)" + write_record(quarantine_paths()));
  return answer;
}

Result<void> run_start_up(const std::function<Result<void>()>& start_up) {
  try {
    return start_up ? start_up() : Result<void>();
  } catch (const std::exception& error) {
    return fail("{}", error.what());
  }
}

std::map<std::string_view, Command> by_name(std::vector<Command> commands) {
  std::map<std::string_view, Command> rows;
  for (auto& command : commands) rows.emplace(command.name, std::move(command));
  return rows;
}

}  // namespace

Dispatcher::Dispatcher(std::vector<Command> commands, Application application, std::function<Result<void>()> start_up)
    : commands_(by_name(std::move(commands))),
      application_(std::move(application)),
      thread_([this, start_up = std::move(start_up)] { run(start_up); }) {}

Dispatcher::~Dispatcher() {
  {
    const std::lock_guard lock(mutex_);
    ending_ = true;
    changed_.notify_all();
  }
  thread_.join();
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return jobs_ == 0; });
}

void Dispatcher::call(std::string command, Json arguments, Respond respond) {
  const std::lock_guard lock(mutex_);
  calls_.push_back({std::move(command), std::move(arguments), std::move(respond)});
  changed_.notify_all();
}

void Dispatcher::run(const std::function<Result<void>()>& start_up) {
  if (const auto started = run_start_up(start_up); !started) return application_.abort(started.error());
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [this] { return ending_ || !calls_.empty(); });
    if (calls_.empty()) return;
    auto call = std::move(calls_.front());
    calls_.pop_front();
    lock.unlock();
    accept(std::move(call));
    lock.lock();
  }
}

void Dispatcher::accept(Call call) {
  const auto found = commands_.find(call.command);
  if (found == commands_.end()) return call.respond(error_answer(fmt::format("Command {} not found", call.command)));
  const auto& command = found->second;
  auto work = command.read(command.name, sorted_by_key(std::move(call.arguments)));
  if (!work) return call.respond(error_answer(work.error().message));
  if (command.in_order) return call.respond(run_work(command, *std::move(work), application_));
  // A cancel that came before its operation was asked for does not count; every later one does.
  if (!work->operation_id.empty()) forget_cancelled_operation(work->operation_id);
  start_job(command, *std::move(work), std::move(call.respond));
}

void Dispatcher::start_job(const Command& command, Work work, Respond respond) {
  struct Job {
    Work work;
    Respond respond;
    std::optional<OperationActivity> activity;
  };
  const auto job = std::make_shared<Job>(std::move(work), std::move(respond));
  if (command.holds_off_update) {
    const auto& id = job->work.operation_id;
    auto begun = OperationActivity::begin(id.empty() ? std::string(command.name) : id);
    if (!begun) return job->respond(error_of(command, begun.error().message));
    job->activity.emplace(*std::move(begun));
  }
  const auto answer = [job](std::string text) {
    job->activity.reset();
    job->respond(std::move(text));
  };
  const auto count = [this](int change) {
    const std::lock_guard lock(mutex_);
    jobs_ += change;
    changed_.notify_all();
  };
  count(+1);
  try {
    std::thread([this, &command, job, answer, count] {
      answer(run_work(command, std::move(job->work), application_));
      count(-1);
    }).detach();
  } catch (const std::system_error& refused) {
    answer(exception_answer(command, refused.what()));
    count(-1);
  }
}

}  // namespace hub
